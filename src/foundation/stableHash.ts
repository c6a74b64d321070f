/** Small enough for 31 times it to be exact in a double. */
const MODULUS = 1_000_000_007;

/** Over UTF-16 units and the same on every device, so that a colour picked by it is too. */
export function stableHash(text: string): number {
  let hash = 0;
  for (let unit = 0; unit < text.length; unit++) hash = (hash * 31 + text.charCodeAt(unit)) % MODULUS;
  return hash;
}
