import { PASSWORD_MAX_BYTES, PASSWORD_MIN_LENGTH } from "../../src/wire/constants";
import type { Backend } from "../backend";
import { countTry, forgetTries } from "../core/flood";
import { refuse } from "../core/refusal";
import { digest, matchesHash, type SlowHash, slowHash } from "../core/secrets";
import { restartWaits, waitingPhones } from "../primarySwitch/requests";
import type { Account } from "../state/account";
import { bareLogin, findByLogin, ownTries, triesOn } from "./accounts";

/** Takes as long to check as a password of an account, and fits none. */
const hashOfNothing = ({ guards }: Backend): SlowHash => ({ salt: "", cost: guards.hashCost, hash: "" });

export function hashNewPassword({ guards }: Backend, password: string): Promise<SlowHash> {
  if (password.length < PASSWORD_MIN_LENGTH) refuse("PASSWORD_TOO_SHORT", { limit: PASSWORD_MIN_LENGTH });
  if (Buffer.byteLength(password) > PASSWORD_MAX_BYTES) refuse("PASSWORD_TOO_LONG");
  return slowHash(password, guards.hashCost);
}

/** A phone that got no answer to its change of the password sends the same one again, with a code that is used up. */
export async function isInForceBy(
  account: Account,
  code: string | undefined,
  password: string,
): Promise<boolean> {
  if (!code || !account.password || account.isPasswordRevoked) return false;
  if (account.passwordCodeDigest !== digest(code)) return false;
  if (await matchesHash(password, account.password)) return true;
  // Or the old code would let its holder try one password after another.
  account.passwordCodeDigest = undefined;
  return false;
}

/** A mailed code is given where it has proved the right to the change. */
export function replacePassword(backend: Backend, account: Account, password: SlowHash, code?: string): void {
  account.password = password;
  account.passwordReplacedAt = backend.now();
  account.passwordCodeDigest = code && digest(code);
  account.isPasswordRevoked = undefined;
  for (const fingerprint of account.knownHardware ?? [])
    forgetTries(backend, "password", triesOn(account, fingerprint));
}

/** The phones that know the password in force. To any other, a wait that begins anew would tell which guess was right. */
const waitingWithPassword = (account: Account) =>
  waitingPhones(account).filter(({ device: { session } }) => {
    const isByPassword = session?.entry?.type === "entryPassword";
    return isByPassword && session.createdAt >= (account.passwordReplacedAt ?? 0);
  });

/**
 * A stranger's tries count for the login as it was typed, whether or not it exists, so no refusal tells which do. A
 * right password takes none back, because logins that look alike share them, and one may be the stranger's own.
 */
export async function findByPassword(
  backend: Backend,
  { login, password, fingerprint }: { login: string; password: string; fingerprint?: string },
): Promise<Account> {
  const account = findByLogin(backend, login);
  const own = account && ownTries(account, fingerprint);
  if (own) return verifyPassword(backend, account, password, own);
  try {
    countTry(backend, "password", digest(bareLogin(login)));
  } catch (refusal) {
    // A thief who knows the password could use the tries up, and then sit out the day.
    const isRight = await matchesPassword(backend, account, password);
    if (account && isRight) restartWaits(backend, account, waitingWithPassword(account));
    throw refusal;
  }
  return requirePassword(backend, account, password);
}

/** Returns the account, whose tries `whose` counts. */
export async function verifyPassword(
  backend: Backend,
  account: Account,
  password: string,
  whose: string,
): Promise<Account> {
  countTry(backend, "password", whose);
  await requirePassword(backend, account, password);
  forgetTries(backend, "password", whose);
  return account;
}

const matchesPassword = (backend: Backend, account: Account | undefined, password: string) =>
  matchesHash(password, account?.password ?? hashOfNothing(backend));

async function requirePassword(
  backend: Backend,
  account: Account | undefined,
  password: string,
): Promise<Account> {
  const isRight = await matchesPassword(backend, account, password);
  if (!account || !isRight) refuse("AUTH_CREDENTIALS_INVALID");
  if (account.isPasswordRevoked) refuse("PASSWORD_REVOKED");
  return account;
}
