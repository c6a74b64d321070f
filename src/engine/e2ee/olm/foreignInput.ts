import { MAX_ENCRYPTED_PAYLOAD_LENGTH } from "../../../wire/constants";
import { malformedPayload } from "../errors";

// libolm copies keys and pre-key messages onto its stack of 64 KB unchecked. One text that does not fit
// corrupts its memory, and every later call fails until the app is restarted.

/** The longest key, that of a group session, has 306 characters. */
const MAX_KEY_LENGTH = 512;

const BASE64 = /^[A-Za-z0-9+/=]*$/;

export function checkKeys(...keys: string[]): void {
  for (const key of keys) check(key, MAX_KEY_LENGTH);
}

export function checkPreKeyMessage(body: string): void {
  check(body, MAX_ENCRYPTED_PAYLOAD_LENGTH);
}

function check(text: string, maxLength: number): void {
  if (text.length > maxLength || !BASE64.test(text)) throw malformedPayload();
}
