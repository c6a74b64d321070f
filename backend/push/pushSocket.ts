import type { WebSocket } from "ws";
import type { Backend, PushSocket } from "../backend";
import { id, object, parseJson } from "../core/checks";
import { SECOND_MS } from "../core/time";
import type { Push } from "../state/state";
import { ptsOf } from "../updates/log";

const LOOK_EVERY_MS = SECOND_MS;
/** A phone acknowledges only when its handler has settled, which may take a while. */
const REPEAT_AFTER_MS = 30 * SECOND_MS;
/** A night's pushes all at once would keep the phone from drawing its screen. */
export const MAX_UNACKNOWLEDGED = 32;

const acknowledgement = object({ ack: id });

/**
 * Whether the receiver has read the message on another device, or has deleted its chat or left its group since. Its push
 * still goes out, but silently: a phone can skip only 40 messages of one sender.
 */
function isSettled(
  { state }: Backend,
  userId: string,
  { type, conversationId = "", createdAt }: Push["data"],
): boolean {
  if (type !== "chat_message") return false;
  const member = state.conversations.get(conversationId)?.members.get(userId);
  if (!member) return true;
  // Whoever has left and is back has joined anew.
  const { inbox, deletedAt, joinedAt } = member;
  return [inbox.readUpTo, deletedAt, joinedAt].some((time) => Number(createdAt) <= Date.parse(time ?? ""));
}

/**
 * This socket stands in for the phone's push service. As with a real one, whoever knows the token gets its
 * pushes.
 */
export function servePushSocket(backend: Backend, socket: WebSocket, token: string): void {
  const sentAt = new WeakMap<Push, number>();
  const queue = () => backend.state.pushQueues.get(token);
  const waiting = () => queue()?.values() ?? [];

  function offer(pushes: Iterable<Push>) {
    const now = backend.now();
    // To repeat what the phone has not read yet would only fill the memory.
    const hasUnread = socket.bufferedAmount > 0;
    // The present one, since a phone reads its log for each push that names another position than its own.
    const account = backend.state.accounts.get(backend.state.pushOwners.get(token)?.userId ?? "");
    const pts = account && ptsOf(account);
    let unacknowledged = 0;
    for (const push of pushes) {
      if (now < push.at || now >= push.expiresAt) continue;
      if (++unacknowledged > MAX_UNACKNOWLEDGED) return;
      const lastSentAt = sentAt.get(push);
      if (lastSentAt !== undefined && (hasUnread || now < lastSentAt + REPEAT_AFTER_MS)) continue;
      sentAt.set(push, now);
      const silent = account && isSettled(backend, account.id, push.data) ? "1" : push.data.silent;
      socket.send(JSON.stringify({ id: push.id, data: { ...push.data, pts, silent } }));
    }
  }

  const offerDue = () => offer(waiting());

  /** A ringing call does not wait behind a night's messages. To look through them all takes too long for each push. */
  function offerCallsFirst() {
    offer([...waiting()].filter(({ data }) => data.callId));
    offerDue();
  }

  const timer = setInterval(offerCallsFirst, LOOK_EVERY_MS);
  const pushSocket: PushSocket = { offerDue, close: () => socket.terminate() };

  socket.on("message", (frame) => {
    try {
      queue()?.delete(acknowledgement(parseJson(frame.toString())).ack);
      offerDue();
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
  offerCallsFirst();
}
