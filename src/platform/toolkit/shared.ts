/**
 * One value a page, even when this folder is loaded twice:
 * the dev server has it once in the app's own code and once inside the pre-bundled packages.
 */
export function shared<T extends object>(name: string, make: () => T): T {
  const all = globalThis as unknown as Record<symbol, T | undefined>;
  const key = Symbol.for(`zuna.${name}`);
  const value = all[key] ?? make();
  all[key] = value;
  return value;
}
