/*
 * Pins down two promises of the sending side. The size guard is tried just at its limits and one
 * step past them, and its refusal is compared by error code. Stored rows are then encoded again,
 * parsed as a receiver would and turned back into row content, which has to equal what was stored.
 */
import { describe, expect, it } from "vitest";
import { message, photo } from "../../../../tests/support/chatDatabase";
import type { MessageContent } from "../../../chatdata/model/message";
import { parseEnvelope } from "../../../content/envelope/parse";
import { errorCodeOf } from "../../../foundation/errors/errorBody";
import { isMessageEnvelope, rowContentOf } from "../receive/envelopeContent";
import { encodeExistingEnvelope } from "./encodeExisting";
import { assertHubRequestFits } from "./sizeGuard";

describe("the size guard", () => {
  const key = (encryptedPayload: string) => ({
    userId: "u",
    deviceId: "d",
    identityKey: "k",
    encryptedPayload,
  });
  // Undefined when the guard lets the request through, otherwise the code of what it threw.
  const refusalOf = (request: Parameters<typeof assertHubRequestFits>[0]) => {
    try {
      return assertHubRequestFits(request);
    } catch (error) {
      return errorCodeOf(error);
    }
  };

  it.each([
    [36_864, undefined],
    [36_865, "CHAT_PAYLOAD_TOO_LARGE"],
  ])("answers a ciphertext of %i units with %s", (length, code) => {
    const encryptedPayload = "a".repeat(length);
    const conversationId = "chat";
    // The same ciphertext in the three places a request can hold one. In the second request it
    // follows an empty payload, so a guard that looked at the first entry alone would fail here.
    expect([
      refusalOf({ keys: [key(encryptedPayload)] }),
      refusalOf({ conversationId, envelopeKind: "olm_message", payloads: [key(""), key(encryptedPayload)] }),
      refusalOf({ conversationId, envelopeKind: "megolm_message", encryptedPayload, megolmSessionId: "s" }),
    ]).toEqual([code, code, code]);
  });

  it("counts a whole request in bytes, with the margin", () => {
    const room = 2_097_152 - 256 - JSON.stringify({ keys: [key("")] }).length;
    // The euro sign is one unit but three bytes, so this adds exactly the given bytes and two
    // fewer units. A guard counting units would let room + 1 pass.
    const filled = (bytes: number) => ({ keys: [{ ...key(""), identityKey: `k€${"a".repeat(bytes - 3)}` }] });
    expect([refusalOf(filled(room)), refusalOf(filled(room + 1))]).toEqual([
      undefined,
      "CHAT_PAYLOAD_TOO_LARGE",
    ]);
  });
});

const replyTo = { msgId: "earlier", senderId: "peer" };
const forwardedFrom = { senderName: "Clara" };
const bold = { body: "bold", entities: [{ type: "bold", offset: 0, length: 4 }] };

// Each row fills the optional fields that its encoder takes: a contact has no reply, a sticker or
// location no group id.
it.each<MessageContent>([
  { kind: "text", ...bold, replyTo, forwardedFrom, groupId: "g" },
  { kind: "media", ...bold, media: photo(), replyTo, forwardedFrom, groupId: "g" },
  {
    kind: "contact",
    body: "",
    contact: { displayName: "Clara", phones: ["1"], userId: "c" },
    forwardedFrom,
    groupId: "g",
  },
  { kind: "sticker", body: "", sticker: { pack: "cats", id: "one" }, replyTo, forwardedFrom },
  { kind: "location", body: "", location: { lat: 1, lon: 2, address: "here" }, replyTo, forwardedFrom },
  { kind: "live_location", body: "", live: { sessionId: "walk" } },
  { kind: "group_call", body: "", groupCall: { callId: crypto.randomUUID() } },
])("a stored $kind row that is sent again arrives whole, under its first id", async (content) => {
  const plaintext = await encodeExistingEnvelope(message("first", content), async () => `${"A".repeat(43)}=`);
  const envelope = parseEnvelope(plaintext!)!;
  // A live location's key comes from the lookup and must not turn up in the row content, or this
  // comparison fails.
  expect(isMessageEnvelope(envelope) && rowContentOf(envelope)).toEqual({ ...content, msgId: "first" });
});
