import type { WebSocket } from "ws";
import type { Backend } from "../backend";
import { id, object, parseJson } from "../core/checks";
import { SECOND_MS } from "../core/time";
import type { Push } from "../state/state";
import type { PushSocket } from "./pushes";

const LOOK_EVERY_MS = SECOND_MS;
/** A phone acknowledges only when its handler has settled, which may take a while. */
const REPEAT_AFTER_MS = 30 * SECOND_MS;

const acknowledgement = object({ ack: id });

/** Stands in for the phone's push service. As there, to know the token is to be the phone. */
export function servePushSocket(backend: Backend, socket: WebSocket, token: string): void {
  const sentAt = new WeakMap<Push, number>();
  const queue = () => backend.state.pushQueues.get(token);

  function offer(push: Push) {
    const now = backend.now();
    const lastSentAt = sentAt.get(push);
    const dueAt = lastSentAt === undefined ? push.at : lastSentAt + REPEAT_AFTER_MS;
    if (now < dueAt || now >= push.expiresAt) return;
    sentAt.set(push, now);
    socket.send(JSON.stringify({ id: push.id, data: push.data }));
  }

  const offerAll = () => queue()?.forEach(offer);
  const timer = setInterval(offerAll, LOOK_EVERY_MS);
  const pushSocket: PushSocket = { offer, close: () => socket.terminate() };

  socket.on("message", (frame) => {
    try {
      queue()?.delete(acknowledgement(parseJson(frame.toString())).ack);
      backend.changed();
    } catch {
      pushSocket.close();
    }
  });
  socket.on("close", () => {
    clearInterval(timer);
    if (backend.pushSockets.get(token) === pushSocket) backend.pushSockets.delete(token);
  });

  backend.pushSockets.get(token)?.close();
  backend.pushSockets.set(token, pushSocket);
  offerAll();
}
