import { randomUUID } from "node:crypto";
import type { Backend } from "../backend";
import { dropSurplus } from "../core/surplus";
import { DAY_MS, HOUR_MS } from "../core/time";
import { addressOf, findDevice, isAdmitted } from "../sessions/devices";
import type { Account, Device } from "../state/account";
import type { Push } from "../state/state";

/**
 * A hidden page hears of messages by pushes alone, also after its computer has slept for days. When some have expired,
 * the next one overtakes their messages, and a phone can skip only 40 of one sender. Kept for as long as the messages
 * themselves, they would fill the memory, since each device has its own copy.
 */
const MESSAGE_LIFE_MS = 14 * DAY_MS;
const OTHER_LIFE_MS = HOUR_MS;

/** Members that are `undefined` are left out. */
type PushData = { type: string } & Record<string, string | undefined>;

/** The pushes that wait under the token are dropped too, because the phone does not check whom a push is for. */
export function releasePushToken({ state }: Backend, { session }: Device): void {
  if (!session?.registration?.push) return;
  const { token } = session.registration.push;
  state.pushOwners.delete(token);
  state.pushQueues.delete(token);
  session.registration.push = null;
}

export function claimPushToken(backend: Backend, device: Device, token: string): void {
  const owner = backend.state.pushOwners.get(token);
  const previous = owner && findDevice(backend, owner);
  if (previous) releasePushToken(backend, previous);
  backend.state.pushOwners.set(token, addressOf(device));
  backend.state.pushQueues.set(token, new Map());
}

export function pushToDevice(backend: Backend, device: Device, fields: PushData, at = backend.now()): void {
  const token = device.session?.registration?.push?.token;
  if (!token || !isAdmitted(device)) return;

  const data: Push["data"] = {};
  for (const [key, value] of Object.entries(fields)) if (value !== undefined) data[key] = value;
  const expiresAt = at + (fields.type === "chat_message" ? MESSAGE_LIFE_MS : OTHER_LIFE_MS);
  const push = { id: randomUUID(), at, data, expiresAt };
  const queue = backend.state.pushQueues.get(token);
  queue?.set(push.id, push);
  if (queue) dropSurplus(queue, (waiting) => waiting.data);
  backend.sent?.pushes.push({ ...push, token });
  backend.pushSockets.get(token)?.offerDue();
}

export function pushToAccount(backend: Backend, account: Account, fields: PushData): void {
  for (const device of account.devices.values()) pushToDevice(backend, device, fields);
}

/** Takes back the pushes of one type about a call that still wait, so that a phone that wakes late does not ring. */
export function withdrawPushes({ state }: Backend, account: Account, type: string, callId: string): void {
  for (const { session } of account.devices.values()) {
    const queue = state.pushQueues.get(session?.registration?.push?.token ?? "");
    for (const { id, data } of queue?.values() ?? []) {
      if (data.type === type && data.callId === callId) queue?.delete(id);
    }
  }
}
