/*
 * Exercises the queue functions on hand-built devices and a bare state. It covers what a new phone
 * takes over from an old one, the order in which a backlog comes out, and how the count of unread
 * keys is cleared. The partial backends are cast to their type and hold what the tested paths
 * read, so a function that starts to read more of the backend needs more of it here.
 */
import { expect, it } from "vitest";
import type { TransportEnvelope } from "../../src/wire/hub";
import type { Backend, Caller } from "../backend";
import { NO_GUARDS } from "../settings";
import type { Device } from "../state/account";
import { emptyState } from "../state/state";
import { acknowledge, backlogOf, enqueue, enqueueKey, passOnQueue } from "./queue";

const envelope = (fields: Partial<TransportEnvelope>): TransportEnvelope => ({
  id: "e",
  senderId: "friend",
  encryptedPayload: "x",
  conversationId: "c",
  conversationType: "direct",
  senderDeviceId: "d",
  envelopeKind: "olm_message",
  createdAt: "2026-01-01T00:00:00.000Z",
  ...fields,
});

it("hands a new phone what the old one had left in the order of sending, in copies of its own where there are any", () => {
  const phoneWith = (id: string, ...waiting: string[]): Device => ({
    id,
    userId: "boris",
    queue: new Map(waiting.map((each) => [each, envelope({ id: each, encryptedPayload: `for the ${id}` })])),
  });
  // "its edit" waits on both phones under one id, so the payload tells which copy was kept.
  const newPhone = phoneWith("new phone", "message", "its edit");
  // It has acknowledged the message, and not yet the edit.
  const backend = { state: emptyState() } as Backend;
  passOnQueue(backend, phoneWith("old phone", "earlier", "its edit"), newPhone);
  expect([...newPhone.queue].map(([id, { encryptedPayload }]) => [id, encryptedPayload])).toEqual([
    ["earlier", "for the old phone"],
    ["message", "for the new phone"],
    ["its edit", "for the new phone"],
  ]);
});

it("gives a device that comes back a friend's message before the thousands that another has sent overnight", () => {
  const flood = Array.from({ length: 3000 }, (_, n) => envelope({ id: `${n}`, senderId: "mallory" }));
  const waiting = [...flood, envelope({ id: "good morning" })].map((each) => [each.id, each] as const);
  // The first 500 of the flood come out, then the greeting at index 500, then the other 2500.
  const backlog = backlogOf({ id: "phone", userId: "boris", queue: new Map(waiting) }).map(({ id }) => id);
  expect(backlog.indexOf("good morning")).toBeLessThan(1000);
  expect(backlog.filter((id) => id !== "good morning")).toEqual(flood.map(({ id }) => id));
});

it("takes a friend's keys again once the device has read all, although earlier ones were dropped unread", () => {
  const device: Device = { id: "phone", userId: "boris", queue: new Map() };
  // With a limit of one, the single key that gets dropped is enough to use up the sender's tries.
  const guards = { ...NO_GUARDS, unreadKeys: 1 };
  const backend = { state: emptyState(), guards, connections: new Map(), now: () => 0 } as unknown as Backend;
  const sendKey = (id: string) => enqueueKey(backend, envelope({ id, envelopeKind: "olm_room_key" }), device);
  sendKey("dropped");
  const encryptedPayload = "x".repeat(2 ** 20);
  // These 99 messages of 2 ** 20 characters each push the key out as surplus, so it can never be
  // acknowledged by its id.
  for (let n = 1; n < 100; n++) enqueue(backend, envelope({ id: `${n}`, encryptedPayload }), [device]);
  expect(device.queue.has("dropped")).toBe(false);

  // This empties the queue, which is what makes acknowledge forget the senders' tries. Without
  // that, "new" would be left out.
  acknowledge({ backend, device, account: { id: "boris" } } as Caller, [...device.queue.keys()]);
  sendKey("new");
  expect([...device.queue.keys()]).toEqual(["new"]);
});
