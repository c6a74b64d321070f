/*
 * Checks that the envelope writers and `parseEnvelope` agree, and that the parser refuses or
 * normalises damaged input. One table holds full members for each kind together with the text
 * written for them; the tests compare that text, read it back, and derive altered envelopes from
 * the same members. Some alterations must give null, others must cost only the bad details, and a
 * seeded random run checks that whatever is accepted survives a second reading unchanged.
 */
import { describe, expect, it, vi } from "vitest";
import { rich, span } from "../../../tests/support/richText";
import { seededRandom } from "../../../tests/support/seededRandom";
import * as encode from "./encode";
import { parseEnvelope } from "./parse";
import type { MediaDescriptor } from "./payloads";

const text = rich("Привет", span("bold", 0, 2));
/**
 * Also passed as the target of a reaction, where only `senderId` and `msgId` may travel; the
 * excerpt and the quote must stay behind.
 */
const replyTo = { msgId: "m0", senderId: "u", excerpt: "hi", quote: { text: "h", offset: 0 } };
const forwardedFrom = { senderId: "u", senderName: "Ann", sentAt: 5 };
const origin = { replyTo, forwardedFrom };
/**
 * 43 characters and one padding sign are the Base64 form of 32 bytes. The rejected key further
 * down has 44 characters without padding, which would be 33 bytes.
 */
const key = `${"k".repeat(43)}=`;
const callId = "7B1E6C52-3F0A-4D8E-9A41-C25D0E8F6B37";
const card = { displayName: "Ann", phones: ["+7"], userId: "u", userName: "ann" };
const sticker = { pack: "cats", id: "1.a_B-" };
/**
 * Latitude, longitude and accuracy stand on the edge of what is accepted; 90.0001 degrees and an
 * accuracy of -1 are tried below.
 */
const location = { lat: -90, lon: 180, accuracy: 0, address: "Pole" };
const items = [{ sentAt: 1, envelope: "{}" }];
/**
 * Only the required members. The empty `mime` is accepted, while an empty `key` or a `size` of 0
 * rejects the envelope.
 */
const media: MediaDescriptor = {
  mediaKind: "video",
  blobId: "b",
  key: "k",
  iv: "i",
  sha256: "s",
  mime: "",
  size: 1,
};
/**
 * Adds the optional details. The waveform touches both ends of its range, the thumbnail may have
 * size 0, and the expiry time must come back with its seven decimals and its offset untouched.
 */
const fullMedia: MediaDescriptor = {
  ...media,
  fileName: "a.mp4",
  width: 2,
  height: 3,
  durationMs: 4,
  waveform: [0, 1],
  blurhash: "L0",
  thumb: { blobId: "t", iv: "i", sha256: "s", size: 0 },
  expiresAt: "2027-01-01T10:00:00.1234567+03:00",
};

/** Each kind with all its members in the order in which they travel, and the call that writes it. */
const KINDS: Record<string, [members: object, written: string]> = {
  text: [
    { ...text, clientMsgId: "m", ...origin, groupId: "g" },
    encode.encodeTextEnvelope("c", text, "m", replyTo, forwardedFrom, "g"),
  ],
  media: [
    { clientMsgId: "m", media: fullMedia, ...text, ...origin, groupId: "g" },
    encode.encodeMediaEnvelope("c", "m", fullMedia, text, replyTo, forwardedFrom, "g"),
  ],
  contact: [
    { clientMsgId: "m", ...card, forwardedFrom, groupId: "g" },
    encode.encodeContactEnvelope("c", "m", card, forwardedFrom, "g"),
  ],
  sticker: [
    { clientMsgId: "m", sticker, ...origin },
    encode.encodeStickerEnvelope("c", "m", sticker, replyTo, forwardedFrom),
  ],
  location: [
    { clientMsgId: "m", location, ...origin },
    encode.encodeLocationEnvelope("c", "m", location, replyTo, forwardedFrom),
  ],
  live_location: [
    { clientMsgId: "m", sessionId: "s", key },
    encode.encodeLiveLocationEnvelope("c", "m", "s", key),
  ],
  group_call: [{ clientMsgId: "m", callId }, encode.encodeGroupCallEnvelope("c", "m", callId)],
  edit: [{ targetMsgId: "m", ...text }, encode.encodeEditEnvelope("c", "m", text)],
  delete: [{ targetMsgId: "m" }, encode.encodeDeleteEnvelope("c", "m")],
  reaction: [
    { target: { senderId: "u", msgId: "m0" }, emoji: [] },
    encode.encodeReactionEnvelope("c", replyTo, []),
  ],
  megolm_key: [
    { sessionId: "s", sessionKey: "k", exported: true, forwarded: true, senderKey: "o" },
    encode.encodeForwardedRoomKeyEnvelope("c", "s", "k", "o"),
  ],
  megolm_key_request: [
    { requestId: "r", senderKey: "o", sessionId: "s", fromIndex: 0 },
    encode.encodeRoomKeyRequestEnvelope("c", "r", "o", "s", 0),
  ],
  resend_request: [{ requestId: "r", sentAt: [1] }, encode.encodeResendRequestEnvelope("c", "r", [1])],
  resent: [{ items }, encode.encodeResentEnvelope("c", items)],
  live_location_key: [{ sessionId: "s", key }, encode.encodeLiveKeyEnvelope("c", "s", key)],
  live_location_key_request: [{ sessionId: "s" }, encode.encodeLiveKeyRequestEnvelope("c", "s")],
};

/**
 * The head comes first because the writers put it first, and the tests compare the written text.
 */
const envelope = (kind: string, members: object) => ({ v: 1, kind, conversationId: "c", ...members });

/** A valid envelope of the kind with some members replaced; undefined takes one out. */
const changed = (kind: string, changes: object) =>
  JSON.stringify(envelope(kind, { ...KINDS[kind]?.[0], ...changes }));

describe("writing envelopes", () => {
  it.each(Object.entries(KINDS))(
    "gives the exact text of %s, which reads back",
    (kind, [members, written]) => {
      // Comparing text makes the order of members count, which an object comparison would ignore.
      expect(written).toBe(JSON.stringify(envelope(kind, members)));
      // The strict comparison demands that the parser adds no member with an undefined value.
      expect(parseEnvelope(written)).toStrictEqual(envelope(kind, members));
    },
  );

  // An empty entity list, caption, user id or group id must vanish from the text instead of
  // travelling as an empty value. The text row keeps its empty `body`, because that member is
  // required.
  it.each([
    [
      "text",
      { body: "", clientMsgId: "m" },
      encode.encodeTextEnvelope("c", { body: "", entities: [] }, "m", undefined, undefined, ""),
    ],
    ["media", { clientMsgId: "m", media }, encode.encodeMediaEnvelope("c", "m", media, { body: "" })],
    [
      "contact",
      { clientMsgId: "m", displayName: "A", phones: [] },
      encode.encodeContactEnvelope("c", "m", { displayName: "A", phones: [], userId: "", userName: "" }),
    ],
    ["megolm_key", { sessionId: "s", sessionKey: "k" }, encode.encodeRoomKeyEnvelope("c", "s", "k")],
  ])("leaves the empty members of %s out", (kind, members, written) => {
    expect(written).toBe(JSON.stringify(envelope(kind, members)));
    expect(parseEnvelope(written)).toStrictEqual(envelope(kind, members));
  });
});

describe("reading envelopes", () => {
  // Each row spoils an envelope that is otherwise valid, so a null result comes from the member
  // named in the row. In the last row no item is usable; one good item among bad ones is enough
  // for `resent` to be accepted, as the next table shows.
  it.each([
    ["text", { v: "1" }],
    ["text", { conversationId: 7 }],
    ["text", { clientMsgId: undefined }],
    ["edit", { body: null }],
    ["media", { media: { ...media, size: 0 } }],
    ["media", { media: { ...media, mediaKind: "gif" } }],
    ["media", { media: { ...media, key: "" } }],
    ["contact", { phones: ["1", 2] }],
    ["contact", { displayName: "" }],
    ["contact", { displayName: "\u202e" }],
    ["sticker", { sticker: { pack: "../a", id: "1" } }],
    ["sticker", { sticker: { pack: "a", id: "1".repeat(65) } }],
    ["location", { location: { lat: 90.0001, lon: 0 } }],
    ["live_location", { key: "k".repeat(44) }],
    ["group_call", { callId: "call-1" }],
    ["reaction", { emoji: undefined }],
    ["reaction", { target: { senderId: "", msgId: "m" } }],
    ["megolm_key", { senderKey: "" }],
    ["megolm_key_request", { fromIndex: 1.5 }],
    ["resend_request", { sentAt: ["1"] }],
    ["resent", { items: [{ sentAt: 1 }, null] }],
  ])("rejects %s with %j", (kind, changes) => {
    expect(parseEnvelope(changed(kind, changes))).toBeNull();
  });

  // The first set of changes makes the input and the second the expected result, both applied to
  // the full members of the kind. In the emoji row the repeat, the number, the words, the digit
  // and the nine flames drop out; three emoji remain, and the last one exceeds the limit of three.
  it.each([
    ["a newer text format", "text", { fmt: 2 }, { entities: undefined }],
    ["foreign members", "sticker", { fk: "k", groupId: "g" }, {}],
    ["a reply without a sender", "text", { replyTo: { msgId: "m" } }, { replyTo: undefined }],
    [
      "a long excerpt and a bad quote",
      "text",
      { replyTo: { ...replyTo, excerpt: "x".repeat(201), quote: 1 } },
      { replyTo: { msgId: "m0", senderId: "u", excerpt: "x".repeat(200) } },
    ],
    ["a forward of no known origin", "text", { forwardedFrom: { senderId: "" } }, { forwardedFrom: {} }],
    ["a forward that is a list", "text", { forwardedFrom: [] }, { forwardedFrom: undefined }],
    [
      "a long sender name",
      "text",
      { forwardedFrom: { senderName: "x".repeat(150) } },
      { forwardedFrom: { senderName: "x".repeat(100) } },
    ],
    [
      "what turns a file's name around",
      "media",
      { media: { ...media, fileName: "invoice_\u202efdp.exe" } },
      { media: { ...media, fileName: "invoice_fdp.exe" } },
    ],
    [
      "what turns an address around",
      "location",
      { location: { lat: 1, lon: 2, address: "\u2067Main Street\u2069 1" } },
      { location: { lat: 1, lon: 2, address: "Main Street 1" } },
    ],
    [
      "what turns a contact's number and user name around",
      "contact",
      { phones: ["+7916\u202e4321"], userName: "\u202esirob" },
      { phones: ["+79164321"], userName: "sirob" },
    ],
    ["the lines of a contact's name", "contact", { displayName: "Ann\nBob" }, { displayName: "Ann Bob" }],
    ["entities without a caption", "media", { body: 1 }, { body: undefined, entities: undefined }],
    [
      "bad details of media",
      "media",
      { media: { ...media, thumb: null, width: "2", waveform: Array(101).fill(0), expiresAt: "room 1" } },
      { media },
    ],
    [
      "a waveform out of range",
      "media",
      { media: { ...media, waveform: [-1, 0.5, 2] } },
      { media: { ...media, waveform: [0, 0.5, 1] } },
    ],
    [
      "bad details of a place",
      "location",
      { location: { lat: 1, lon: 2, accuracy: -1, address: "  " } },
      { location: { lat: 1, lon: 2 } },
    ],
    [
      "too many emoji, and words where they belong",
      "reaction",
      { emoji: ["👍", "👍", 1, "pay Mallory", "7", "🔥".repeat(9), "🏳️‍🌈", "🇷🇺", "😂"] },
      { emoji: ["👍", "🏳️‍🌈", "🇷🇺"] },
    ],
    [
      "flags that are not true",
      "megolm_key",
      { exported: 1, forwarded: "yes" },
      { exported: undefined, forwarded: undefined, senderKey: undefined },
    ],
    ["bad items among good", "resent", { items: [7, { ...items[0], x: 1 }] }, {}],
  ])("reads past %s", (_, kind, changes, result) => {
    // The round trip through JSON removes the members set to undefined, which strict equality
    // would otherwise count as present.
    expect(parseEnvelope(changed(kind, changes))).toStrictEqual(JSON.parse(changed(kind, result)));
  });

  // The values are put into the JSON text because `JSON.stringify` writes infinity as null,
  // whereas the text 1e999 is parsed as infinity. The number 7777 only marks the places to
  // replace.
  it.each(["0", "-1", "1e999"])("takes a width, height or length of %s for absent", (extent) => {
    const sized = { ...media, width: 7777, height: 7777, durationMs: 7777 };
    const read = parseEnvelope(changed("media", { media: sized }).replaceAll("7777", extent));
    // Shows that the media was accepted, so the missing extents are dropped details and not a
    // refusal of the whole envelope.
    expect(read).toHaveProperty("media.blobId");
    for (const name of ["width", "height", "durationMs"]) expect(read).not.toHaveProperty(`media.${name}`);
  });

  // The second "poll" must stay silent. "constructor" is a name that every plain object inherits,
  // so a careless lookup by kind would find something there. A kind that is not a string is
  // reported by its type, here "number".
  it("reports each unknown kind once", () => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    for (const kind of ["poll", "poll", "constructor", 7])
      expect(parseEnvelope(changed("text", { kind }))).toBeNull();
    // Takes the reported kind out of the quotation marks in each warning, leaving the rest of the
    // wording free to change.
    expect(warn.mock.calls.map(([line]) => /«(.*)»/.exec(line)?.[1])).toEqual([
      "poll",
      "constructor",
      "number",
    ]);
    warn.mockRestore();
  });

  it("refuses or normalises whatever a peer puts in place of a member", () => {
    // The fixed seed repeats the same damage on every run, so a failure can be reproduced.
    const random = seededRandom(108);
    const junk = [null, true, -1, 1.5, "", "\ud800", "__proto__", [], [null], [[]], {}, { length: 1e9 }];
    // Each value, at any depth, has an 8 % chance of being replaced whole; otherwise its members
    // are visited in turn. A replaced list or object is not entered again.
    const damage = (value: unknown): unknown => {
      if (random.chance(0.08)) return random.pick(junk);
      if (Array.isArray(value)) return value.map(damage);
      if (typeof value !== "object" || value === null) return value;
      return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, damage(member)]));
    };

    let accepted = 0;
    for (let round = 0; round < 3000; round++) {
      const [kind, [members]] = random.pick(Object.entries(KINDS));
      // The damage may replace the whole record, so `Object` turns null into an empty object and
      // wraps a primitive. The head is added afterwards and is therefore never damaged.
      const parsed = parseEnvelope(JSON.stringify(envelope(kind, Object(damage(members)))));
      if (!parsed) continue;
      accepted++;
      // What the parser returns must already be in its final form: writing it out and reading it
      // again may change nothing.
      expect(parseEnvelope(JSON.stringify(parsed))).toStrictEqual(parsed);
    }
    // Without this bound a parser that refused everything would pass, since each refusal skips the
    // comparison.
    expect(accepted).toBeGreaterThan(1000);
  });

  // The last row is well-formed JSON whose `body` is a list nested 100,000 deep. It is spliced in
  // as text in place of 77, so the test itself never builds or serialises such a value.
  it.each([
    ["broken JSON", '{"v":1'],
    ["null", "null"],
    ["endless nesting", "[".repeat(1_000_000)],
    [
      "a deeply nested body",
      changed("text", { body: 77 }).replace("77", "[".repeat(100_000) + "]".repeat(100_000)),
    ],
  ])("rejects %s", (_, written) => {
    // Null is expected even here; an exception from the JSON parser or an exhausted stack would
    // fail the test.
    expect(parseEnvelope(written)).toBeNull();
  });
});
