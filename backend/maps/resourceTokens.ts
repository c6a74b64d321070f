import type { Backend } from "../backend";
import { hmac, sameSecret } from "../core/secrets";
import { DAY_MS, iso } from "../core/time";

const TOKEN_LIFE_MS = 7 * DAY_MS;

/** A token is its own end and a signature, so nothing is stored and nothing in it tells who looks at a place. */
const tokenFor = ({ state }: Backend, scope: string, expiresAt: number) =>
  `${expiresAt}.${hmac(state.secrets.tokenKey, `resource:${scope}:${expiresAt}`, "base64url")}`;

export function issueResourceToken(backend: Backend, scope: string) {
  const expiresAt = backend.now() + TOKEN_LIFE_MS;
  return { token: tokenFor(backend, scope, expiresAt), expiresAt: iso(expiresAt) };
}

export function isValidResourceToken(backend: Backend, scope: string, token: string): boolean {
  const expiresAt = Number.parseInt(token, 10);
  return expiresAt > backend.now() && sameSecret(token, tokenFor(backend, scope, expiresAt));
}
