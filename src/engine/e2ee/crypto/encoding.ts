/*
 * Converts between bytes, Base64 and text, with text encoded as UTF-8 both ways.
 */
import { fromBase64, toBase64 } from "../../../platform/base64";

export { fromBase64 as b64ToBytes, toBase64 as bytesToB64 };

export const textToB64 = (text: string): string => toBase64(new TextEncoder().encode(text));
export const b64ToText = (base64: string): string => new TextDecoder().decode(fromBase64(base64));
