import { isNode } from "./internal/runtime";

/** Keeps the argument list of `fromCharCode` well below every engine's limit. */
const CHUNK_BYTES = 0x8000;

// The engine's own codec is preferred wherever there is one. Every result of `atob` and `btoa` leaves Chromium a
// handle that only a full collection frees, and after a catch-up's many thousands that collection stalls the page.
type Encodable = Uint8Array & { toBase64?(): string };
const Bytes: Uint8ArrayConstructor & { fromBase64?(text: string): Uint8Array<ArrayBuffer> } = Uint8Array;

/** The standard alphabet, with padding. */
export function toBase64(bytes: Encodable): string {
  if (bytes.toBase64) return bytes.toBase64();
  if (isNode) return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString("base64");
  let binary = "";
  for (let start = 0; start < bytes.length; start += CHUNK_BYTES) {
    // A spread would make an object for every byte.
    binary += Reflect.apply(String.fromCharCode, null, bytes.subarray(start, start + CHUNK_BYTES));
  }
  return btoa(binary);
}

/** Throws when the text is not Base64. Padding may be missing. */
export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  if (Bytes.fromBase64) return Bytes.fromBase64(text);
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index);
  return bytes;
}
