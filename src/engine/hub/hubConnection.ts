/*
 * Builds the hub client's connections, asks whether one is open and makes typed calls on them. The
 * token factory and the refusal hook work through two variables shared by every connection built
 * here, so a refusal on one connection also informs the token request of the next.
 */
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { type HubConnection, HubConnectionBuilder, HubConnectionState } from "../../platform/hub";
import { clientHeaders } from "../../session/transport/clientHeaders";
import { getFreshAccessToken } from "../../session/transport/refreshGate";
import type { HubMethods } from "../../wire/hub";
import { createHubLogger } from "./hubLogger";

/** The hub client's own tries after a drop. When the last has failed, it closes the connection. */
export const HUB_RECONNECT_DELAYS_MS = [0, 2000, 5000, 10000, 30000];

let offeredToken: string | null = null;
/**
 * The token that was last offered when the server answered as unauthorized. It is passed to
 * `getFreshAccessToken`, which thus learns which token was turned down.
 */
let refusedToken: string | null = null;

export function buildConnection(url: string, tag: string): HubConnection {
  return new HubConnectionBuilder()
    .withUrl(url, {
      // Remembers what it hands out, because `onUnauthorized` is not told which token was refused.
      async accessTokenFactory() {
        offeredToken = await getFreshAccessToken(refusedToken);
        return offeredToken ?? "";
      },
      onUnauthorized() {
        refusedToken = offeredToken;
      },
      headers: clientHeaders(),
    })
    .withAutomaticReconnect(HUB_RECONNECT_DELAYS_MS)
    .configureLogging(createHubLogger(tag, { expected: (text) => diagLog("hub", text) }))
    .build();
}

export function isOpen(connection: HubConnection | null | undefined): boolean {
  return connection?.state === HubConnectionState.Connected;
}

/** A hub call, typed by the table in `wire/hub.ts`. */
export function invoke<Name extends keyof HubMethods>(
  connection: HubConnection,
  name: Name,
  ...args: Parameters<HubMethods[Name]>
): Promise<ReturnType<HubMethods[Name]>> {
  return connection.invoke(name, ...args);
}
