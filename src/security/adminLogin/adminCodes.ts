// This folder lets an administrator approve, on the primary phone, a browser's sign-in to the admin console.

import { ADMIN_CODE_PREFIX, ADMIN_QR_PREFIX, groupCode, LINK_CODE_LENGTH } from "../../wire/linking";
import { codeSymbols, isCodeSymbol, qrParameters } from "../link/linkCodes";

export const canUseAdminConsole = (role: string | null | undefined): boolean =>
  role === "Admin" || role === "SuperAdmin";

const capitalsAndDigits = (typed: string) => typed.toUpperCase().replace(/[^0-9A-Z]/g, "");

export const looksLikeAdminCode = (typed: string): boolean =>
  capitalsAndDigits(typed).startsWith(ADMIN_CODE_PREFIX);

/** A "U" is refused here, while a link code drops it. */
export function parseAdminCode(typed: string): string | null {
  if (!looksLikeAdminCode(typed)) return null;
  const symbols = codeSymbols(capitalsAndDigits(typed).slice(ADMIN_CODE_PREFIX.length));
  if (symbols.length !== LINK_CODE_LENGTH || !symbols.every(isCodeSymbol)) return null;
  return `${ADMIN_CODE_PREFIX}-${groupCode(symbols.join(""))}`;
}

/** The first "t" decides, and nothing else in the text is looked at. */
export function parseAdminQr(scanned: string): string | null {
  return qrParameters(scanned, ADMIN_QR_PREFIX).find(([name]) => name === "t")?.[1] || null;
}
