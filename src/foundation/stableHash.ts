/** The modulus is small enough that 31 times it is exact in a double. */
const MODULUS = 1_000_000_007;

/** The hash runs over UTF-16 units and is the same on every device, so a colour picked by it is the same too. */
export function stableHash(text: string): number {
  let hash = 0;
  for (let unit = 0; unit < text.length; unit++) hash = (hash * 31 + text.charCodeAt(unit)) % MODULUS;
  return hash;
}
