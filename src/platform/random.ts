/** `getRandomValues` refuses to fill more than this at once. */
const MAX_FILL_BYTES = 65536;

/** Browsers and Node bring a secure source; the app must never run on one that does not. */
export function installSecureRandom(): void {
  if (typeof globalThis.crypto?.getRandomValues !== "function") {
    throw new Error("This runtime has no secure source of random values.");
  }
}

export function randomBytes(n: number): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(n);
  for (let start = 0; start < n; start += MAX_FILL_BYTES) {
    crypto.getRandomValues(bytes.subarray(start, start + MAX_FILL_BYTES));
  }
  return bytes;
}

export function uuid(): string {
  return crypto.randomUUID();
}
