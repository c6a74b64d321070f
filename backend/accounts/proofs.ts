import type { AccountProof } from "../../src/wire/accountProof";
import type { EmailCodeSent } from "../../src/wire/auth";
import type { Caller } from "../backend";
import { refuse } from "../core/refusal";
import { hmac } from "../core/secrets";
import { findUnexpired } from "../core/time";
import { requireLiveSession, requirePrimary } from "../sessions/authenticate";
import { checkCode, closeChallenge, resendCode, sendCode } from "./codes";
import { pinState, verifyPin } from "./pin";

// A signed-in phone is not enough to change the password or delete the account. Its holder shows the PIN, or,
// where none is set or it is being reset, a code from the account's mailbox.

export type ProofPurpose = "passwordChange" | "accountDeletion";

/** The account that store reviewers share must stay open to all of them. */
export function requireCredentialsRight(caller: Caller): void {
  requirePrimary(caller);
  if (caller.account.role === "Review") refuse("ACCOUNT_CREDENTIALS_LOCKED");
}

/** The reviewers' account can be deleted like any other. */
export function requireRightTo(caller: Caller, purpose: ProofPurpose): void {
  if (purpose === "passwordChange") requireCredentialsRight(caller);
  else requirePrimary(caller);
}

const provesByPin = ({ backend, account }: Caller) => pinState(backend, account).type === "accountPinSet";

/** An account has one for each purpose, so a new code voids the one before, and no other account's code fits. */
const authHashOf = ({ backend, account }: Caller, purpose: ProofPurpose) =>
  hmac(backend.state.secrets.tokenKey, `${purpose}:${account.id}`, "base64url");

export function sendProofCode(caller: Caller, purpose: ProofPurpose): EmailCodeSent {
  const { backend, account } = caller;
  if (provesByPin(caller)) refuse("ACCOUNT_PIN_REQUIRED");
  const email = account.email ?? refuse("EMAIL_UNVERIFIED");
  const authHash = authHashOf(caller, purpose);
  return findUnexpired(backend.state.challenges, authHash, backend.now())
    ? resendCode(backend, authHash, [purpose])
    : sendCode(backend, { purpose, email }, authHash);
}

/** A right code stays good for `spendProof`. */
export async function checkProof(caller: Caller, proof: AccountProof, purpose: ProofPurpose): Promise<void> {
  if (provesByPin(caller)) await verifyPin(caller.backend, caller.account, proof.pin);
  else checkProofCode(caller, proof, purpose);
}

export async function spendProof(caller: Caller, proof: AccountProof, purpose: ProofPurpose): Promise<void> {
  // A code is checked and used up without a wait in between, so that two calls cannot share it.
  if (provesByPin(caller)) await verifyPin(caller.backend, caller.account, proof.pin);
  else checkProofCode(caller, proof, purpose);
  closeChallenge(caller.backend, authHashOf(caller, purpose));
  // The session may have been ended while a hash was computed.
  requireLiveSession(caller, 403);
}

function checkProofCode(caller: Caller, { authHash, code }: AccountProof, purpose: ProofPurpose): void {
  if (authHash === undefined || code === undefined) refuse("INPUT_INVALID");
  if (authHash !== authHashOf(caller, purpose)) refuse("AUTH_HASH_INVALID");
  checkCode(caller.backend, { authHash, code }, purpose);
}
