import { PASSWORD_MAX_BYTES, PASSWORD_MIN_LENGTH } from "../../src/wire/constants";
import type { Backend } from "../backend";
import { countTry, forgetTries } from "../core/flood";
import { refuse } from "../core/refusal";
import { matchesHash, type SlowHash, slowHash } from "../core/secrets";
import { MINUTE_MS } from "../core/time";
import type { Account } from "../state/account";

const PASSWORD_TRIES_WINDOW_MS = 15 * MINUTE_MS;

const floodKey = (account: Account) => `password:${account.id}`;

export function hashNewPassword({ guards }: Backend, password: string): Promise<SlowHash> {
  if (password.length < PASSWORD_MIN_LENGTH) refuse("PASSWORD_TOO_SHORT", { limit: PASSWORD_MIN_LENGTH });
  if (Buffer.byteLength(password) > PASSWORD_MAX_BYTES) refuse("PASSWORD_TOO_LONG");
  return slowHash(password, guards.hashCost);
}

export function replacePassword(backend: Backend, account: Account, password: SlowHash): void {
  account.password = password;
  account.isPasswordRevoked = undefined;
  forgetTries(backend, floodKey(account));
}

export async function verifyPassword(backend: Backend, account: Account, password: string): Promise<void> {
  const limit = backend.guards.passwordTries;
  countTry(backend, floodKey(account), { limit, windowMs: PASSWORD_TRIES_WINDOW_MS, code: "FLOOD_WAIT" });
  if (!account.password || !(await matchesHash(password, account.password)))
    refuse("AUTH_CREDENTIALS_INVALID");
  if (account.isPasswordRevoked) refuse("PASSWORD_REVOKED");
  forgetTries(backend, floodKey(account));
}
