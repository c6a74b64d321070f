/** Synchronous: `sha256(bytes)`, or `sha256.create().update(bytes).digest()` for data that comes in pieces. */
export { sha256 } from "@noble/hashes/sha2.js";
