import type { Backend } from "../backend";
import { hmac, randomHex, sameSecret } from "../core/secrets";
import { SECOND_MS } from "../core/time";
import type { Device, Session } from "../state/account";

const ACCESS_TOKEN_LIFE_S = 900;

interface Claims {
  /** The ids of the user, the device and the session. */
  sub: string;
  did: string;
  sid: string;
  /** Seconds since the epoch. */
  exp: number;
  /** Makes two tokens of the same second differ: the client tells by the text whether a refresh has happened. */
  jti: string;
}

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString("base64url");

const signatureOf = ({ state }: Backend, signed: string) => hmac(state.secrets.tokenKey, signed, "base64url");

export function issueAccessToken(backend: Backend, device: Device, session: Session): string {
  const exp = Math.floor(backend.now() / SECOND_MS) + ACCESS_TOKEN_LIFE_S;
  const claims: Claims = { sub: device.userId, did: device.id, sid: session.id, exp, jti: randomHex() };
  const signed = `${encode({ alg: "HS256", typ: "JWT" })}.${encode(claims)}`;
  return `${signed}.${signatureOf(backend, signed)}`;
}

/** Nothing for a token that is not ours or has expired. */
export function readAccessToken(backend: Backend, token: string): Claims | undefined {
  const [header, payload = "", signature = ""] = token.split(".");
  if (!sameSecret(signature, signatureOf(backend, `${header}.${payload}`))) return undefined;
  const claims: Claims = JSON.parse(Buffer.from(payload, "base64url").toString());
  return claims.exp * SECOND_MS > backend.now() ? claims : undefined;
}
