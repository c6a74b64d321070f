/** The cache's value for a key, worked out at the first call. The art is fixed, so nothing is ever dropped. */
export function remembered<Value>(cache: Map<string, Value>, key: string, compute: () => Value): Value {
  const value = cache.get(key) ?? compute();
  cache.set(key, value);
  return value;
}
