import { expect, it } from "vitest";
import { MAX_ENCRYPTED_PAYLOAD_LENGTH } from "../../src/wire/constants";
import type { Backend } from "../backend";
import type { Device } from "../state/account";
import { enqueue } from "./queue";

it("lets whoever floods a phone push out only their own oldest envelopes", () => {
  const phone: Device = { id: "phone", userId: "boris", queue: new Map() };
  const backend = { connections: new Map() } as unknown as Backend;
  const send = (senderId: string, id: string, encryptedPayload: string) =>
    enqueue(
      backend,
      {
        id,
        senderId,
        encryptedPayload,
        conversationId: "c",
        conversationType: "direct",
        senderDeviceId: "d",
        envelopeKind: "olm_room_key",
        createdAt: "2026-01-01T00:00:00.000Z",
      },
      [phone],
    );

  send("friend", "hello", "x");
  const flood = Array.from({ length: 3000 }, (_, index) => `flood ${index}`);
  for (const id of flood) send("mallory", id, "x".repeat(MAX_ENCRYPTED_PAYLOAD_LENGTH));
  const [first, ...kept] = phone.queue.keys();
  expect(first).toBe("hello");
  expect(kept).toEqual(flood.slice(-kept.length));
  expect(kept.length).toBeLessThan(1100);
});
