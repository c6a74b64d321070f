import { randomUUID } from "node:crypto";
import type { Tokens } from "../../src/wire/records";
import type { Caller } from "../backend";
import type { Session } from "../state/account";
import { handOverGrants, issueTokens } from "./refresh";

/**
 * Replaces the caller's session by a new one without a bound key. The device keeps its role, its connection and
 * its place in a call.
 */
export function renewSession({ backend, device, session }: Caller): Tokens {
  const renewed: Session = { ...session, id: randomUUID(), lastSeenAt: backend.now(), publicKey: undefined };
  handOverGrants(backend, session, renewed);
  device.session = renewed;
  return issueTokens(backend, device, renewed);
}
