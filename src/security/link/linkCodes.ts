import { groupCode, LINK_CODE_ALPHABET, LINK_CODE_LENGTH } from "../../wire/linking";

export const LINK_POLL_MS = 2000;

const LINK_QR_PREFIX = "zuna://link?";

export interface ScannedLink {
  token: string;
  publicKey: string | null;
}

export function buildLinkQr(token: string, publicKey: string): string {
  return `${LINK_QR_PREFIX}t=${encodeURIComponent(token)}&k=${encodeURIComponent(publicKey)}`;
}

/** Of two parameters with one name the last counts. One malformed value spoils the whole text. */
export function parseLinkQr(scanned: string): ScannedLink | null {
  const pairs = qrParameters(scanned, LINK_QR_PREFIX);
  if (pairs.some(([, value]) => value === null)) return null;
  const values = new Map(pairs);
  const token = values.get("t");
  return token ? { token, publicKey: values.get("k") || null } : null;
}

/** Gives the names and values in their order, with null for a value that does not decode. */
export function qrParameters(scanned: string, prefix: string): [string, string | null][] {
  const text = scanned.trim();
  if (!text.startsWith(prefix)) return [];
  return text
    .slice(prefix.length)
    .split("&")
    .filter((piece) => piece.indexOf("=") > 0)
    .map((piece) => [piece.slice(0, piece.indexOf("=")), decoded(piece.slice(piece.indexOf("=") + 1))]);
}

function decoded(value: string): string | null {
  try {
    return decodeURIComponent(value);
  } catch {
    return null;
  }
}

/** Reads the capital letters that look like digits as those digits. */
export const codeSymbols = (capitals: string): string[] => [
  ...capitals.replaceAll("O", "0").replace(/[IL]/g, "1"),
];

export const isCodeSymbol = (symbol: string): boolean => LINK_CODE_ALPHABET.includes(symbol);

export function normalizeLinkCode(typed: string): string | null {
  const symbols = codeSymbols(typed.toUpperCase()).filter(isCodeSymbol);
  return symbols.length === LINK_CODE_LENGTH ? groupCode(symbols.join("")) : null;
}

/** A scanned key came past the server, so a request that names another one has been tampered with. */
export function isLinkKeyTrusted(qrKey: string | null | undefined, requestKey: string): boolean {
  return (qrKey ?? requestKey) === requestKey;
}
