/**
 * A change to stored fields: `null` clears a field, `undefined` or a missing member leaves it alone.
 * Only optional fields can be cleared; `false` clears a flag as well.
 */
export type FieldPatch<T> = {
  [K in keyof T]?: undefined extends T[K] ? (T[K] extends true | undefined ? boolean : T[K]) | null : T[K];
};

/** Those of `keys` that the patch sets or clears, in the order of `keys`. */
export function presentKeys<K extends string>(patch: { [key in K]?: unknown }, keys: readonly K[]): K[] {
  return keys.filter((key) => patch[key] !== undefined);
}

/** The patch that gives `keys` the values they have in `record`; those that it lacks are cleared. */
export function patchOf<T>(record: T, keys: readonly (keyof T)[]): FieldPatch<T> {
  return Object.fromEntries(keys.map((key) => [key, record[key] ?? null])) as FieldPatch<T>;
}

/** The record as it would be read back once the patch is stored. */
export function applyFieldPatch<T extends object>(record: T, patch: NoInfer<FieldPatch<T>>): T {
  const given = Object.entries(patch).filter(([, value]) => value !== undefined);
  const fields = Object.entries({ ...record, ...Object.fromEntries(given) });
  return Object.fromEntries(fields.filter(([, value]) => value !== null && value !== false)) as T;
}
