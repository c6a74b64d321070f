/*
 * Hands out the kept push token and keeps one socket to the push service open under it. Calls that
 * touch the stored token go through one queue, while `line` remembers the open socket and the
 * token it belongs to. Fetching the token is also what starts the listening, and deleting it ends
 * that.
 */
import { buildValue } from "../../buildValues";
import { createSerialQueue } from "../../serialQueue";
import { createListeners } from "../listeners";
import { scripts } from "../network/scripted";
import { keptId } from "../storage/keptId";
import { deliverPush, forgetEarlyPushes } from "./handlers";
import { keepPushSocket } from "./socket";

const kept = keptId("pushToken");
const inTurn = createSerialQueue();
let line: { token: string; stop(): void } | undefined;

export const tokenListeners = createListeners<string>();
export const tokenFault: { error: Error | null } = { error: null };

export function stopListening(): void {
  line?.stop();
  line = undefined;
  forgetEarlyPushes();
}

function listenAs(token: string): void {
  // Asking again with the token in use keeps the socket and the pushes that still wait for a
  // handler.
  if (line?.token === token) return;
  stopListening();
  const server = buildValue("API_BASE_URL");
  // A test that names no server, or answers in its place, hands in the pushes itself.
  if (!server || scripts.http) return;
  // Only the leading "http" is replaced, so https becomes wss; a path in the server's address is
  // dropped.
  const url = `${new URL(server).origin.replace(/^http/, "ws")}/push?token=${encodeURIComponent(token)}`;
  line = { token, stop: keepPushSocket(url, deliverPush) };
}

export const getToken = () =>
  inTurn(async () => {
    if (tokenFault.error) throw tokenFault.error;
    const token = await kept.get();
    listenAs(token);
    return token;
  });

export const deleteToken = () =>
  inTurn(async () => {
    if (tokenFault.error) throw tokenFault.error;
    stopListening();
    await kept.drop();
  });

export function replaceToken(token: string): void {
  // A failed write is only logged: the socket and the listeners get the new token without waiting
  // for it.
  inTurn(() => kept.set(token)).catch((error: unknown) => console.warn("[push] token not kept:", error));
  listenAs(token);
  tokenListeners.emit(token);
}
