import { expect, it } from "vitest";
import type { TransportEnvelope } from "../../src/wire/hub";
import type { Backend } from "../backend";
import type { Device } from "../state/account";
import { emptyState } from "../state/state";
import { backlogOf, passOnQueue } from "./queue";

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
  const backlog = backlogOf({ id: "phone", userId: "boris", queue: new Map(waiting) }).map(({ id }) => id);
  expect(backlog.indexOf("good morning")).toBeLessThan(1000);
  expect(backlog.filter((id) => id !== "good morning")).toEqual(flood.map(({ id }) => id));
});
