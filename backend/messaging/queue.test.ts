import { expect, it } from "vitest";
import { MAX_ENCRYPTED_PAYLOAD_LENGTH } from "../../src/wire/constants";
import type { TransportEnvelope } from "../../src/wire/hub";
import type { Backend } from "../backend";
import type { Device } from "../state/account";
import { enqueue, passOnQueue } from "./queue";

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
  const newPhone = phoneWith("new phone", "message", "its edit");
  // It has acknowledged the message, and not yet the edit.
  passOnQueue(phoneWith("old phone", "earlier", "its edit"), newPhone);
  expect([...newPhone.queue].map(([id, { encryptedPayload }]) => [id, encryptedPayload])).toEqual([
    ["earlier", "for the old phone"],
    ["message", "for the new phone"],
    ["its edit", "for the new phone"],
  ]);
});

it("lets whoever floods a phone push out only their own oldest envelopes", () => {
  const phone: Device = { id: "phone", userId: "boris", queue: new Map() };
  const backend = { connections: new Map() } as unknown as Backend;
  const send = (senderId: string, id: string, encryptedPayload: string) =>
    enqueue(backend, envelope({ id, senderId, encryptedPayload, envelopeKind: "olm_room_key" }), [phone]);

  send("friend", "hello", "x");
  const flood = Array.from({ length: 3000 }, (_, index) => `flood ${index}`);
  for (const id of flood) send("mallory", id, "x".repeat(MAX_ENCRYPTED_PAYLOAD_LENGTH));
  const [first, ...kept] = phone.queue.keys();
  expect(first).toBe("hello");
  expect(kept).toEqual(flood.slice(-kept.length));
  expect(kept.length).toBeLessThan(1100);
});
