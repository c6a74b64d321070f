/*
 * Draws the short codes that stand in for a link token, and checks which of the two a request
 * carries.
 */
import { randomInt } from "node:crypto";
import {
  ADMIN_CODE_PREFIX,
  groupCode,
  LINK_CODE_ALPHABET,
  LINK_CODE_LENGTH,
  type TokenOrCode,
} from "../../src/wire/linking";
import { type Check, id, record } from "../core/checks";

/** It never begins like a console's code, for which the phone would take it. */
export function randomCode(): string {
  const symbols = Array.from(
    { length: LINK_CODE_LENGTH },
    () => LINK_CODE_ALPHABET[randomInt(LINK_CODE_ALPHABET.length)],
  );
  const code = groupCode(symbols.join(""));
  return code.startsWith(ADMIN_CODE_PREFIX) ? randomCode() : code;
}

export const tokenOrCode: Check<TokenOrCode> = (value) => {
  const { token, code } = record(value);
  // With both present the token wins and the code is not even checked.
  return token === undefined ? { code: id(code) } : { token: id(token) };
};
