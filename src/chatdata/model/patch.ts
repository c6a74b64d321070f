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
