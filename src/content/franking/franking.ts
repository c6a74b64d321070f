import { isRecord, parseJson } from "../../foundation/json";
import { toBase64 } from "../../platform/base64";
import { canonicalContent, frankingBodyDigest, frankingInput } from "./canon";
import type { OpenedFranking } from "./record";

export const FRANKING_KEY_FIELD = "fk";

const KEY_BYTES = 32;

/** A received key may be somewhat shorter or longer than the 44 characters that this build writes. */
const MIN_KEY_LENGTH = 40;
const MAX_KEY_LENGTH = 64;

export interface FrankingCrypto {
  randomBytes(n: number): Uint8Array;
  /** Both arguments and the result are Base64. */
  hmacSha256(key: string, data: string): Promise<string>;
}

export interface FrankedEnvelope {
  /** What is encrypted: the envelope with the franking key in it. */
  plaintext: string;
  /** Travels in clear beside the ciphertext. */
  commitment: string;
}

/**
 * Commits to the content under a key that only the recipients learn. The server tags the commitment without seeing
 * the content, and a recipient can later prove to it what was sent by showing the key.
 *
 * The key is a fresh one, unless a secret is given: then the same content always gets the same key, and with it the
 * same commitment.
 */
export async function frankEnvelope(
  crypto: FrankingCrypto,
  text: string,
  secret?: string,
): Promise<FrankedEnvelope> {
  const envelope: unknown = JSON.parse(text);
  if (!isRecord(envelope)) throw new Error("franking: конверт не JSON-объект");
  const { conversationId, msgId, body, attachment } = canonicalContent(envelope);
  const input = toBase64(frankingInput(conversationId, msgId, frankingBodyDigest(body), attachment));
  const key = secret ? await crypto.hmacSha256(secret, input) : toBase64(crypto.randomBytes(KEY_BYTES));
  const commitment = await crypto.hmacSha256(key, input);
  return { plaintext: JSON.stringify({ ...envelope, [FRANKING_KEY_FIELD]: key }), commitment };
}

/** Null unless the plaintext is what the sender committed to. Never fails. */
export async function openFranking(
  crypto: FrankingCrypto,
  plaintext: string,
  commitment: string | null | undefined,
): Promise<OpenedFranking | null> {
  const envelope = parseJson(plaintext);
  if (!commitment || !isRecord(envelope)) return null;
  const key = envelope[FRANKING_KEY_FIELD];
  if (typeof key !== "string" || key.length < MIN_KEY_LENGTH || key.length > MAX_KEY_LENGTH) return null;
  try {
    const { conversationId, msgId, body, attachment } = canonicalContent(envelope);
    const bodyDigest = frankingBodyDigest(body);
    const expected = await frankingCommitment(crypto, key, conversationId, msgId, bodyDigest, attachment);
    return equalInConstantTime(expected, commitment) ? { key, msgId, body, bodyDigest, attachment } : null;
  } catch {
    // The key is the sender's to choose, and need not be Base64.
    return null;
  }
}

export function frankingCommitment(
  crypto: FrankingCrypto,
  key: string,
  conversationId: string,
  msgId: string,
  bodyDigest: string,
  attachment: string,
): Promise<string> {
  return crypto.hmacSha256(key, toBase64(frankingInput(conversationId, msgId, bodyDigest, attachment)));
}

function equalInConstantTime(a: string, b: string): boolean {
  if (a.length !== b.length) return false;
  let difference = 0;
  for (let index = 0; index < a.length; index++) difference |= a.charCodeAt(index) ^ b.charCodeAt(index);
  return difference === 0;
}
