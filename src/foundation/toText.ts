/** Like `String`, but safe for parsed JSON, where a member named "toString" makes `String` throw. */
export function toText(value: unknown): string {
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}
