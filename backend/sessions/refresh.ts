import type { AnswerOf, InputOf } from "../../src/wire/api";
import { SIGN_IN_LIFE_MS } from "../../src/wire/constants";
import type { Tokens } from "../../src/wire/records";
import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { digest, randomToken } from "../core/secrets";
import { findUnexpired, MINUTE_MS } from "../core/time";
import type { Device, Session } from "../state/account";
import type { RefreshGrant } from "../state/state";
import { issueAccessToken } from "./accessToken";
import { callerOf, requireLiveSession } from "./authenticate";
import { addressOf } from "./devices";
import { verifyProof } from "./sessionKey";

/** A call with the old token may still be under way when the new one is first used. */
const RETIRED_TOKEN_LIFE_MS = 2 * MINUTE_MS;

export function issueTokens(backend: Backend, device: Device, session: Session): Tokens {
  const { refreshGrants } = backend.state;
  const refreshToken = randomToken();
  const key = digest(refreshToken);
  refreshGrants.set(key, {
    ...addressOf(device),
    sessionId: session.id,
    expiresAt: backend.now() + SIGN_IN_LIFE_MS,
  });
  session.grantKeys = [...(session.grantKeys ?? []).filter((old) => refreshGrants.has(old)), key];
  return { accessToken: issueAccessToken(backend, device, session), refreshToken };
}

const grantsOf = ({ state }: Backend, { grantKeys = [] }: Session): RefreshGrant[] =>
  grantKeys.flatMap((key) => state.refreshGrants.get(key) ?? []);

/** Lets the refresh tokens that were issued before `issuedLater` work for a short while only. */
export function retireGrants(backend: Backend, session: Session, issuedLater?: RefreshGrant): void {
  const { expiresAt = Number.POSITIVE_INFINITY } = issuedLater ?? {};
  for (const grant of grantsOf(backend, session)) {
    if (grant.expiresAt < expiresAt)
      grant.expiresAt = Math.min(grant.expiresAt, backend.now() + RETIRED_TOKEN_LIFE_MS);
  }
}

/** The refresh tokens of a replaced session lead into its successor. */
export function handOverGrants(backend: Backend, replaced: Session, successor: Session): void {
  for (const grant of grantsOf(backend, replaced)) {
    grant.sessionId = successor.id;
    grant.inheritedKey ??= replaced.publicKey;
  }
  successor.grantKeys = replaced.grantKeys;
}

export function refresh(
  backend: Backend,
  { refreshToken, proof }: InputOf<"auth.refreshAuthorization">,
): AnswerOf<"auth.refreshAuthorization"> {
  const now = backend.now();
  const grant =
    findUnexpired(backend.state.refreshGrants, digest(refreshToken), now) ?? refuse("UNAUTHORIZED");
  const caller = callerOf(backend, grant, grant.sessionId);
  requireLiveSession(caller, 401);
  const { device, session } = caller;
  const publicKey = session.publicKey ?? grant.inheritedKey;
  if (publicKey) verifyProof(publicKey, proof, now);

  // Only its return shows that the phone has this token. The answer that carried it may as well have been lost, and
  // the phone may come back with the one before in a week.
  retireGrants(backend, session, grant);
  session.lastSeenAt = now;
  return { tokens: issueTokens(backend, device, session), deviceRole: session.role };
}
