import { toBase64 } from "./base64";
import { defineNativeModule } from "./internal/nativeModules";
import { recordStore } from "./internal/storage/recordStore";

/** The key that ties a session to this device: ECDSA on P-256, its private half never readable. */
export interface SessionKeyModule {
  /** Replaces the key that was there. */
  create(): Promise<boolean>;
  /** Base64 of the SPKI form; null without a key. */
  publicKey(): Promise<string | null>;
  /** Base64 of r and s over the UTF-8 text; null without a key. */
  sign(message: string): Promise<string | null>;
  remove(): Promise<void>;
}

const NAME = "session";
const pairs = recordStore<CryptoKeyPair>("sessionKey");

const encode = (buffer: ArrayBuffer) => toBase64(new Uint8Array(buffer));

export const SessionKey = defineNativeModule<SessionKeyModule>("SessionKey", {
  async create() {
    const pair = await crypto.subtle.generateKey({ name: "ECDSA", namedCurve: "P-256" }, false, ["sign"]);
    await pairs.set([[NAME, pair]]);
    return true;
  },
  async publicKey() {
    const [pair] = await pairs.get([NAME]);
    return pair ? encode(await crypto.subtle.exportKey("spki", pair.publicKey)) : null;
  },
  async sign(message) {
    const [pair] = await pairs.get([NAME]);
    if (!pair) return null;
    const text = new TextEncoder().encode(message);
    return encode(await crypto.subtle.sign({ name: "ECDSA", hash: "SHA-256" }, pair.privateKey, text));
  },
  remove: () => pairs.remove([NAME]),
});
