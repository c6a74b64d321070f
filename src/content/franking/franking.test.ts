/*
 * Checks that a franked message opens with its own commitment and with nothing altered, against a
 * shared vector of expected values. The HMAC is real and comes from Node, while the random source
 * is replaced where a test needs a known or a short key. Further tests fix the exact canon strings
 * of attachments and the evidence that is left after an edit.
 */
import { createHmac, randomBytes } from "node:crypto";
import { describe, expect, it } from "vitest";
import { FRANKING_TEST_VECTOR as vector } from "../../../tests/support/frankingVector";
import { fromBase64 } from "../../platform/base64";
import { attachmentCanon, attachmentKindOf, frankingBodyDigest } from "./canon";
import { type FrankingCrypto, frankEnvelope, openFranking } from "./franking";
import { frankingAfterEdit, frankingRecord } from "./record";

const crypto: FrankingCrypto = {
  randomBytes,
  // Key and data arrive in Base64 and are decoded first, so the HMAC runs over the raw bytes.
  hmacSha256: async (key, data) =>
    createHmac("sha256", fromBase64(key)).update(fromBase64(data)).digest("base64"),
};

const head = { v: 1, conversationId: vector.conversationId };
const video = JSON.stringify({
  ...head,
  kind: "media",
  clientMsgId: vector.msgId,
  media: {
    mediaKind: "video",
    blobId: "blob-1",
    key: "a2V5",
    iv: "aXY=",
    sha256: "c2hh",
    mime: "video/mp4",
    size: 2048,
    thumb: { blobId: "blob-2", iv: "aXYy", sha256: "c2hhMg==", size: 512 },
  },
  body: vector.body,
});

describe("franking", () => {
  it("commits to a message and to its edit as other devices do", async () => {
    // With a random key the commitment would differ on every run and could not be compared with
    // the vector.
    const fixedKey = { ...crypto, randomBytes: () => fromBase64(vector.key) };
    // An edit has no `clientMsgId`, so the commitment binds `targetMsgId` in its place.
    const edit = JSON.stringify({ ...head, kind: "edit", targetMsgId: vector.msgId, body: vector.edit.body });

    const { plaintext, commitment } = await frankEnvelope(fixedKey, video);

    // The key is added as the last member and the rest keeps its order, hence the original text
    // without its closing brace.
    expect(plaintext).toBe(`${video.slice(0, -1)},"fk":"${vector.key}"}`);
    expect(commitment).toBe(vector.commitment);
    expect(await openFranking(crypto, plaintext, commitment)).toEqual({
      key: vector.key,
      msgId: vector.msgId,
      body: vector.body,
      bodyDigest: vector.bodyDigest,
      attachment: vector.attachment,
    });
    expect((await frankEnvelope(fixedKey, edit)).commitment).toBe(vector.edit.commitment);
  });

  it.each([
    ["the body", "Привет", "Привед"],
    ["the message id", '"m-1"', '"m-2"'],
    ["the conversation", "7b1e", "7b1f"],
    ["the poster", "blob-2", "blob-3"],
    ["the type of a number", "2048", '"2048"'],
    ["the key into one that is not Base64", '"fk":"', '"fk":"!'],
    ["the key's name", '"fk"', '"kf"'],
    ["the JSON", "{", "["],
  ])("does not open after a change of %s", async (_, from, to) => {
    const { plaintext, commitment } = await frankEnvelope(crypto, video);
    // `replace` changes the first match alone. The number case matters because the canon keeps
    // types: 2048 and "2048" serialize differently. The key with "!" has 45 characters, so it
    // passes the length check and is refused later.
    expect(await openFranking(crypto, plaintext.replace(from, to), commitment)).toBeNull();
  });

  it("does not open with any commitment but its own", async () => {
    // The same text is franked twice, and the fresh keys alone make the commitments differ.
    const own = await frankEnvelope(crypto, video);
    const other = await frankEnvelope(crypto, video);
    for (const commitment of [other.commitment, `${own.commitment}=`, "", undefined]) {
      expect(await openFranking(crypto, own.plaintext, commitment)).toBeNull();
    }
  });

  it("does not open under a short key, though the commitment matches", async () => {
    // 27 bytes give 36 Base64 characters, under the minimum of 40, so the key is refused before
    // any HMAC is computed.
    const { plaintext, commitment } = await frankEnvelope(
      { ...crypto, randomBytes: () => randomBytes(27) },
      video,
    );
    expect(await openFranking(crypto, plaintext, commitment)).toBeNull();
  });

  it.each(["[]", "null"])("refuses to frank %s", async (text) => {
    await expect(frankEnvelope(crypto, text)).rejects.toThrow("franking: конверт не JSON-объект");
  });

  it("digests a lone surrogate as the replacement character", () => {
    // The emoji between the lone halves is a proper pair and must survive the replacement.
    expect(frankingBodyDigest("\udc00😀\ud800")).toBe(frankingBodyDigest("\ufffd😀\ufffd"));
    expect(frankingBodyDigest("")).toBe(vector.emptyBodyDigest);
  });
});

describe("the canon of an attachment", () => {
  // Missing values and objects become null, so positions do not shift. The address keeps its
  // spaces, since the canon takes what was sent, and -0 is written as 0 by JSON. "constructor"
  // finds nothing, as the builders are in a Map.
  it.each([
    [{ kind: "sticker", sticker: { pack: "p", id: {} } }, '["sticker",1,"p",null]'],
    [{ kind: "sticker", sticker: ["p"] }, '["sticker",1,null,null]'],
    [
      { kind: "contact", displayName: "Я", phones: ["1", [2]], userId: true },
      '["contact",1,"Я",["1",null],true,null]',
    ],
    [
      { kind: "location", location: { lat: 55.75, lon: -0, address: " a " } },
      '["location",1,55.75,0,null," a "]',
    ],
    [{ kind: "live_location", sessionId: "s", key: "secret" }, '["live_location",1,"s"]'],
    [{ kind: "group_call", callId: "c" }, '["group_call",1,"c"]'],
    [{ kind: "text" }, ""],
    [{ kind: "constructor" }, ""],
  ])("of %j is %j", (envelope, canon) => {
    expect(attachmentCanon(envelope)).toBe(canon);
  });

  it("names its kind, if it is one", () => {
    const canons = [vector.attachment, "{}", "[1]", "[", undefined];
    expect(canons.map(attachmentKindOf)).toEqual(["media", null, null, null, null]);
  });
});

describe("the evidence after an edit", () => {
  // Every value is the record's name, so a result shows which record each field came from.
  const record = (name: string) =>
    frankingRecord({ key: name, msgId: "m", body: name, bodyDigest: name, attachment: "" }, name, name);
  const evidence = (name: string) => ({ key: name, commitment: name, tag: name, bodyDigest: name });
  const edited = { ...record("original"), edit: evidence("first") };

  // A stored record without `v` cannot take an `edit` member, so the new record replaces it whole.
  // An edit without evidence leaves undefined, even over a complete record.
  it.each([
    ["replaces that of the earlier edit", edited, record("second"), { ...edited, edit: evidence("second") }],
    ["is gone when the new edit has none", edited, undefined, undefined],
    [
      "replaces a record of the old version",
      { key: "k", commitment: "c", tag: "t" },
      record("new"),
      record("new"),
    ],
    ["stays absent", undefined, undefined, undefined],
  ])("%s", (_, stored, edit, result) => {
    // Unlike `toEqual`, the strict form also fails on an extra member that is undefined.
    expect(frankingAfterEdit(stored, edit)).toStrictEqual(result);
  });
});
