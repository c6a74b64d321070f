/*
 * Sorts a text into an entry for the admin console, an entry for a link, or the key of an error
 * text. It touches neither network nor screen; the caller acts on the result.
 */
import type { TextKey } from "../../../foundation/i18n/bundles";
import type { TokenOrCode } from "../../../wire/linking";
import { looksLikeAdminCode, parseAdminCode, parseAdminQr } from "../../adminLogin/adminCodes";
import { normalizeLinkCode, parseLinkQr, type ScannedLink } from "../linkCodes";

/** One scanner and one field serve both a tablet and the admin console. The console's form is tried first. */
export type Entry =
  | { kind: "console"; params: TokenOrCode }
  | { kind: "link"; source: { scanned: ScannedLink } | { code: string } }
  | { kind: "invalid"; text: TextKey };

export function readScanned(text: string): Entry {
  const token = parseAdminQr(text);
  if (token) return { kind: "console", params: { token } };
  const scanned = parseLinkQr(text);
  return scanned ? { kind: "link", source: { scanned } } : { kind: "invalid", text: "deviceLink.notZunaQr" };
}

export function readTyped(text: string): Entry {
  const adminCode = parseAdminCode(text);
  if (adminCode) return { kind: "console", params: { code: adminCode } };
  // This must come before the link code is tried. `normalizeLinkCode` drops foreign symbols and
  // counts the rest, so a broken console code such as "ADM1-2345", with eight symbols, could pass
  // for a link code.
  if (looksLikeAdminCode(text)) return { kind: "invalid", text: "adminLogin.codeInvalid" };
  const code = normalizeLinkCode(text);
  return code ? { kind: "link", source: { code } } : { kind: "invalid", text: "deviceLink.codeInvalid" };
}
