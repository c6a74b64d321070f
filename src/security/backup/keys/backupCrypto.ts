/*
 * Binds the engine's key derivation and wrapping to the device's native crypto, so callers here
 * pass only their own arguments. The encoding helpers and the formatting and parsing of recovery
 * keys are handed on unchanged.
 */
import * as hkdf from "../../../engine/e2ee/crypto/hkdf";
import * as wrapping from "../../../engine/e2ee/crypto/keyWrapping";
import { nativeSmallCrypto, type SmallCrypto } from "../../../engine/e2ee/crypto/nativeCrypto";

// These are the key operations of the engine, with the device's crypto filled in.

export { b64ToBytes, b64ToText, bytesToB64, textToB64 } from "../../../engine/e2ee/crypto/encoding";
export { KEY_BYTES } from "../../../engine/e2ee/crypto/hkdf";
export { formatRecoveryKey, parseRecoveryKey } from "../../../engine/e2ee/crypto/keyWrapping";

/**
 * `Args` infers the parameters that follow `crypto`, so each wrapper keeps the types of its
 * operation. The result goes back untouched: a promise that rejects, as under a wrong key, rejects
 * for the caller too.
 */
function onDevice<Args extends unknown[], Result>(operation: (crypto: SmallCrypto, ...args: Args) => Result) {
  return (...args: Args) => operation(nativeSmallCrypto, ...args);
}

export const hkdf32 = onDevice(hkdf.hkdf32);
export const randomKeyB64 = onDevice(wrapping.randomKeyB64);
export const deriveCloudKek = onDevice(wrapping.deriveCloudKek);
export const deriveRecoveryKek = onDevice(wrapping.deriveRecoveryKek);
export const wrapKey = onDevice(wrapping.wrapKey);
export const unwrapKey = onDevice(wrapping.unwrapKey);
export const pinProof = onDevice(wrapping.pinProof);
export const wrapArchiveKey = onDevice(wrapping.wrapArchiveKey);
export const unwrapViaCloud = onDevice(wrapping.unwrapViaCloud);
export const unwrapViaRecovery = onDevice(wrapping.unwrapViaRecovery);
