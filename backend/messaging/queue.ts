import { SIGN_IN_LIFE_MS } from "../../src/wire/constants";
import type { TransportEnvelope } from "../../src/wire/hub";
import type { Backend, Caller } from "../backend";
import { markDelivered } from "../chats/marks";
import { forgetTries, giveTryBack, hasTryLeft } from "../core/flood";
import { dropSurplus } from "../core/surplus";
import { iso } from "../core/time";
import { eventRecord } from "../hub/protocol";
import { isAdmitted } from "../sessions/devices";
import type { Device } from "../state/account";

/** The queues share the one envelope, and it is encoded once for all who are connected. */
export function enqueue({ connections }: Backend, envelope: TransportEnvelope, devices: Device[]): void {
  let record: string | undefined;
  for (const device of devices) {
    device.queue.set(envelope.id, envelope);
    dropSurplus(device.queue, (waiting) => waiting);
    const connection = connections.get(device);
    // The connection of a device that waits to be let in, or has just been signed out, gets nothing.
    if (!connection || !isAdmitted(device)) continue;
    record ??= eventRecord("receiveMessage", envelope);
    connection.write(record);
  }
}

const unreadKeysOf = (senderId: string, { userId, id }: Device) => `${senderId}:${userId}:${id}`;

/** Messages wait while a phone opens the keys before them, and no screen shows whose those are. So a flood is left out. */
export function enqueueKey(backend: Backend, envelope: TransportEnvelope, device: Device): void {
  if (hasTryLeft(backend, "unreadKey", unreadKeysOf(envelope.senderId, device)))
    enqueue(backend, envelope, [device]);
}

/** So many of one sender are opened within seconds. */
const FIRST_OF_SENDER = 500;

/**
 * All that waits for a device, in an order in which nobody's messages come behind the thousands that another has sent
 * overnight. What one sender wrote keeps its order.
 */
export function backlogOf({ queue }: Device): TransportEnvelope[] {
  const counts = new Map<string, number>();
  const first: TransportEnvelope[] = [];
  const rest: TransportEnvelope[] = [];
  for (const envelope of queue.values()) {
    const count = (counts.get(envelope.senderId) ?? 0) + 1;
    counts.set(envelope.senderId, count);
    (count > FIRST_OF_SENDER ? rest : first).push(envelope);
  }
  return [...first, ...rest];
}

export function acknowledge(caller: Caller, ids: string[]): void {
  const { backend, device } = caller;
  const { queue } = device;
  const acknowledged = ids.flatMap((id) => queue.get(id) ?? []);
  for (const { id, envelopeKind, senderId } of acknowledged) {
    queue.delete(id);
    if (envelopeKind === "olm_room_key") giveTryBack(backend, "unreadKey", unreadKeysOf(senderId, device));
  }
  // Keys that were dropped as surplus are never read, and would count for months.
  if (queue.size === 0)
    for (const { senderId } of acknowledged)
      forgetTries(backend, "unreadKey", unreadKeysOf(senderId, device));
  markDelivered(caller, acknowledged);
}

/**
 * What the old phone has not taken in is owed to the new one, which cannot open it and so asks the senders for it.
 * Copies of its own are better. They were sent later than the rest, and keep their order: an edit that came before its
 * message would be lost.
 */
export function passOnQueue({ state }: Backend, from: Device, to: Device): void {
  // Their senders may have deleted the chat as well, and could not send them again.
  const isDeleted = ({ conversationId, createdAt }: TransportEnvelope) =>
    createdAt <= (state.conversations.get(conversationId)?.members.get(to.userId)?.deletedAt ?? "");
  const owed = [...from.queue].filter(
    ([id, envelope]) => envelope.envelopeKind !== "olm_room_key" && !to.queue.has(id) && !isDeleted(envelope),
  );
  to.queue = new Map([...owed, ...to.queue]);
}

export function dropExpiredEnvelopes({ queue }: Device, now: number): void {
  const oldestKept = iso(now - SIGN_IN_LIFE_MS);
  for (const { id, createdAt } of queue.values()) {
    if (createdAt >= oldestKept) return;
    queue.delete(id);
  }
}
