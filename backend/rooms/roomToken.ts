import type { CallRoom } from "../../src/wire/phone";
import type { DeviceAddress } from "../../src/wire/records";
import type { Backend, Caller } from "../backend";
import { hmac, sameSecret } from "../core/secrets";

/** Whom a token admits, and where. It has no time of its own: it is good for as long as the call runs. */
export interface RoomPass extends DeviceAddress {
  roomId: string;
  sessionId: string;
}

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString("base64url");

/** The key is one of its own, so that neither this token nor an access token passes for the other. */
const signatureOf = ({ state }: Backend, signed: string) =>
  hmac(hmac(state.secrets.tokenKey, "rooms", "base64url"), signed, "base64url");

/** What a device needs to join. A call's room has the id of the call. */
export function roomFor(caller: Caller & { origin: string }, roomId: string): CallRoom {
  const { backend, account, device, session, origin } = caller;
  const pass: RoomPass = { roomId, userId: account.id, deviceId: device.id, sessionId: session.id };
  const signed = `${encode({ alg: "HS256", typ: "JWT" })}.${encode(pass)}`;
  return { roomId, jitsiJwt: `${signed}.${signatureOf(backend, signed)}`, jitsiServerUrl: origin };
}

/** Gives undefined for a token that this server has not signed. */
export function readRoomToken(backend: Backend, token: string): RoomPass | undefined {
  const [header, payload = "", signature = ""] = token.split(".");
  if (!sameSecret(signature, signatureOf(backend, `${header}.${payload}`))) return undefined;
  return JSON.parse(Buffer.from(payload, "base64url").toString());
}
