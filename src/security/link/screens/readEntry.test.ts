/*
 * Checks how scanned and typed texts are sorted into console, link and invalid entries, with the
 * real parsers behind them.
 */
import { expect, it } from "vitest";
import { buildLinkQr } from "../linkCodes";
import { readScanned, readTyped } from "./readEntry";

const link = (token: string, publicKey: string | null) => ({
  kind: "link",
  source: { scanned: { token, publicKey } },
});
const invalid = (text: string) => ({ kind: "invalid", text });
const FOREIGN = invalid("deviceLink.notZunaQr");

// In the second row "=x" is dropped for its empty name, the later "t=2" wins over "t=1", and the
// empty "k" becomes null. The console takes the first token instead, and a malformed value
// elsewhere does not disturb it.
it.each([
  ["a link with a Base64 key", ` ${buildLinkQr("t&1", "a+b/c=")}\n`, link("t&1", "a+b/c=")],
  ["a link, by its last token", "zuna://link?t=1&=x&t=2&k=", link("2", null)],
  ["a console, by its first token", "zuna://admin?x=%&t=1&t=2", { kind: "console", params: { token: "1" } }],
  ["a console whose first token is empty", "zuna://admin?t=&t=2", FOREIGN],
  ["a link without a token", "zuna://link?k=key", FOREIGN],
  ["a link with a malformed value", "zuna://link?t=1&x=%A", FOREIGN],
  ["a long foreign text", `https://example.com/?t=${"&".repeat(100_000)}`, FOREIGN],
])("reads the QR code of %s", (_, text, entry) => {
  expect(readScanned(text)).toEqual(entry);
});

// "abcd oil2" becomes "ABCD 0112", loses its space and is grouped as "ABCD-0112". The U in the
// second row is no code symbol and is dropped, which leaves eight.
it.each([
  ["abcd oil2", { kind: "link", source: { code: "ABCD-0112" } }],
  ["ABCD-UEFGH", { kind: "link", source: { code: "ABCD-EFGH" } }],
  ["ABCD-EFG", invalid("deviceLink.codeInvalid")],
  ["ABCD-EFGH2", invalid("deviceLink.codeInvalid")],
  ["adm abcd oil2", { kind: "console", params: { code: "ADM-ABCD-0112" } }],
  ["ADM-ABCD-EFGU", invalid("adminLogin.codeInvalid")],
  ["ADM1-2345", invalid("adminLogin.codeInvalid")],
])("reads the typed code %s", (text, entry) => {
  expect(readTyped(text)).toEqual(entry);
});
