import type { AnswerOf, InputOf } from "../../src/wire/api";
import type { Tokens } from "../../src/wire/records";
import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { digest, randomToken } from "../core/secrets";
import { DAY_MS, findUnexpired, MINUTE_MS } from "../core/time";
import type { Device, Session } from "../state/account";
import type { RefreshGrant } from "../state/state";
import { issueAccessToken } from "./accessToken";
import { callerOf, requireLiveSession } from "./authenticate";
import { addressOf } from "./devices";
import { verifyProof } from "./sessionKey";

const REFRESH_TOKEN_LIFE_MS = 90 * DAY_MS;
/** A rotated token stays valid for a while, because the answer that carried its successor may have been lost. */
const RETIRED_TOKEN_LIFE_MS = 2 * MINUTE_MS;

export function issueTokens(backend: Backend, device: Device, session: Session): Tokens {
  const refreshToken = randomToken();
  backend.state.refreshGrants.set(digest(refreshToken), {
    ...addressOf(device),
    sessionId: session.id,
    expiresAt: backend.now() + REFRESH_TOKEN_LIFE_MS,
  });
  return { accessToken: issueAccessToken(backend, device, session), refreshToken };
}

function retire({ now }: Backend, grant: RefreshGrant): void {
  grant.expiresAt = Math.min(grant.expiresAt, now() + RETIRED_TOKEN_LIFE_MS);
}

/** For a short while the refresh tokens of a replaced session lead into its successor. */
export function handOverGrants(backend: Backend, replaced: Session, successor: Session): void {
  for (const grant of backend.state.refreshGrants.values()) {
    if (grant.sessionId !== replaced.id) continue;
    grant.sessionId = successor.id;
    grant.inheritedKey ??= replaced.publicKey;
    retire(backend, grant);
  }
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

  retire(backend, grant);
  session.lastSeenAt = now;
  return { tokens: issueTokens(backend, device, session), deviceRole: session.role };
}
