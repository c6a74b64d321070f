/** The record less one entry; the very same record when it has no such entry. */
export function without<T>(record: Record<string, T>, key: string): Record<string, T> {
  if (!Object.hasOwn(record, key)) return record;
  const { [key]: _dropped, ...rest } = record;
  return rest;
}

/** The record with one entry set; the very same record when it holds that value already. */
export function withEntry<T>(record: Record<string, T>, key: string, value: NoInfer<T>): Record<string, T> {
  return record[key] === value ? record : { ...record, [key]: value };
}
