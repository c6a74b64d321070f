import type { BackupRewrap } from "../../src/wire/account";
import type { AccountPinState } from "../../src/wire/records";
import type { Backend } from "../backend";
import { type BackupProtection, forgetPinSecret, rewrapBackups } from "../backups/pinSecret";
import { refuse } from "../core/refusal";
import { matchesHash, slowHash } from "../core/secrets";
import { DAY_MS, iso, secondsUntil } from "../core/time";
import type { Account, Pin, PinTries } from "../state/account";

const TRIES_PER_PAUSE = 3;
/** Time for the owner to notice a reset that somebody else asked for. */
const RESET_DELAY_MS = 7 * DAY_MS;

/** Erases a PIN whose reset has come due. The sweep calls this, and so does every reader between two sweeps. */
export function currentPin({ now }: Backend, account: Account): Pin | undefined {
  const resetAt = account.pin?.resetAt;
  if (resetAt !== undefined && resetAt <= now()) erasePin(account);
  return account.pin;
}

/**
 * A newcomer knows the password or has the mailbox, but may be a thief. Their wrong PINs must not keep the owner's phone from
 * the right one.
 */
type PinAsker = "owner" | "newcomer";

export function pinState(backend: Backend, account: Account, asker: PinAsker = "owner"): AccountPinState {
  const pin = currentPin(backend, account);
  if (!pin) return { type: "accountPinNone" };
  if (pin.resetAt !== undefined) return { type: "accountPinResetPending", resetAt: iso(pin.resetAt) };
  const retryAt = (asker === "owner" ? pin : pin.newcomers)?.retryAt;
  return { type: "accountPinSet", retryAt: retryAt && retryAt > backend.now() ? iso(retryAt) : undefined };
}

export const requirePin = (backend: Backend, account: Account): Pin =>
  currentPin(backend, account) ?? refuse("ACCOUNT_PIN_NOT_SET");

function triesOf(pin: Pin, asker: PinAsker): PinTries {
  if (asker === "owner") return pin;
  pin.newcomers ??= { wrongTries: 0 };
  return pin.newcomers;
}

function countWrongTry({ guards, now }: Backend, tries: PinTries): void {
  const pauses = ++tries.wrongTries / TRIES_PER_PAUSE;
  if (Number.isInteger(pauses)) tries.retryAt = now() + guards.pinPauseMs * 2 ** (pauses - 1);
}

export async function verifyPin(
  backend: Backend,
  account: Account,
  typed: string | undefined,
  asker: PinAsker = "owner",
): Promise<void> {
  const pin = requirePin(backend, account);
  const tries = triesOf(pin, asker);
  const pauseLeft = () => secondsUntil(tries.retryAt ?? 0, backend.now());
  if (typed === undefined) refuse("ACCOUNT_PIN_REQUIRED");
  if (pauseLeft() > 0) refuse("ACCOUNT_PIN_RETRY_LATER", { retryAfter: pauseLeft() });

  // A try counts as wrong until the slow hash says otherwise, or guesses sent at once would outrun the pause.
  countWrongTry(backend, tries);
  if (await matchesHash(typed, pin.hash)) {
    tries.wrongTries = 0;
    tries.retryAt = undefined;
    return;
  }
  if (pin.resetAt !== undefined) pin.resetAt += RESET_DELAY_MS;
  refuse("ACCOUNT_PIN_INVALID", { retryAfter: pauseLeft() });
}

/**
 * A phone that puts its backup under the PIN names the same one as the old and the new. It may have been asleep since it
 * learned of the PIN, so this neither ends a reset nor brings back a PIN that has gone.
 */
export async function setPin(
  backend: Backend,
  account: Account,
  pin: string,
  oldPin?: string,
  backup?: BackupProtection,
): Promise<void> {
  const hash = await slowHash(pin, backend.guards.hashCost);
  if (oldPin !== undefined || currentPin(backend, account)) await verifyPin(backend, account, oldPin);
  const resetAt = pin === oldPin ? account.pin?.resetAt : undefined;
  // Nothing is awaited from here on, so the PIN and the wraps reach the disk together.
  if (backup) rewrapBackups(account, backup);
  else forgetPinSecret(account);
  account.pin = { hash, wrongTries: 0, resetAt };
  account.pinRequired = false;
}

/** Backups that are not wrapped anew in the same step are left to the recovery key. */
export function erasePin(account: Account, backup?: BackupRewrap): void {
  if (backup) rewrapBackups(account, backup);
  else forgetPinSecret(account);
  account.pin = undefined;
}

export function endPinResetWait(backend: Backend, account: Account): void {
  if (currentPin(backend, account)?.resetAt !== undefined) erasePin(account);
}

/** Asking again does not move a reset that is under way. */
export function schedulePinReset(backend: Backend, account: Account): AccountPinState {
  requirePin(backend, account).resetAt ??= backend.now() + RESET_DELAY_MS;
  return pinState(backend, account);
}
