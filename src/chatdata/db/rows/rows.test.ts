/*
 * Tests the row translations from both ends. Messages of the various kinds are written to a real
 * test database and read back, which proves that encoding and parsing agree. Damaged or unfamiliar
 * rows are then handed straight to the reading functions, to pin down what each fault turns into.
 */
import { describe, expect, it } from "vitest";
import { message, openTestDb, photo } from "../../../../tests/support/chatDatabase";
import type { ChatMessage } from "../../model/message";
import type { SqlRow } from "../sql";
import { rowToMeta } from "./conversationRow";
import { rowToMessage } from "./messageRow";

describe("a stored message", () => {
  // Each case lists only what differs from the default message. Together they send every type of
  // attachment through the one `media_meta` column.
  it.each<Partial<ChatMessage>>([
    {
      serverId: "server",
      body: "нуль \0 и 😀",
      entities: [{ type: "link", offset: 0, length: 1, url: "https://example.org" }],
      replyTo: { msgId: "earlier", senderId: "me" },
      forwardedFrom: { senderName: "Анна" },
      groupId: "album",
      franking: { v: 2, key: "k", commitment: "c", tag: "t", bodyDigest: "d", attachment: "" },
    },
    { kind: "media", media: photo(), mediaState: "local", mediaPath: "/a", mediaThumbPath: "/b" },
    { kind: "media", pendingMediaKind: "video", status: "sending" },
    { kind: "contact", contact: { displayName: "Анна", phones: ["+7"] } },
    { kind: "sticker", sticker: { pack: "cats", id: "1" } },
    { kind: "location", location: { lat: 1.5, lon: 2, address: "Дом" } },
    { kind: "live_location", live: { sessionId: "session" } },
    { kind: "group_call", groupCall: { callId: "call" } },
  ])("comes back as it went in: $kind", async (fields) => {
    const { db, insert } = await openTestDb();
    await insert(message("m", fields));
    // `toStrictEqual` tells a key that holds undefined from a missing key, so it also proves that
    // absent columns leave no key behind. The database is new for each case, hence a `dbId` of 1.
    expect(await db.getMessageByMsgId("m")).toStrictEqual(
      message("m", { ...fields, dbId: 1, deleted: false }),
    );
  });

  // Each case gives a name, the columns to override and the fields expected to differ. In the
  // broken JSON case every column fails for its own reason: `{` does not parse, `[]` is no object,
  // the franking lacks two required strings and 7 is no list. The last case sets state and path to
  // null explicitly, because a column absent from the row is undefined and would not count as
  // missing media.
  it.each<[string, SqlRow, Partial<ChatMessage>]>([
    ["a kind of a newer build", { kind: "poll", media_meta: "{}" }, {}],
    ["broken JSON", { reply_meta: "{", forward_meta: "[]", franking: '{"key":"k"}', entities: "7" }, {}],
    ["entities without whole offsets", { entities: '[null,{"type":"bold","offset":0.5,"length":1}]' }, {}],
    ["an unknown notice", { deleted_notice: "spam" }, { deletedNotice: "rules" }],
    ["half a sticker", { kind: "sticker", media_meta: '{"pack":"cats"}' }, { kind: "sticker" }],
    [
      "a broken descriptor",
      { kind: "media", media_meta: "{", pending_media_kind: "photo" },
      { kind: "media", pendingMediaKind: "photo" },
    ],
    [
      "a descriptor without state or file",
      { kind: "media", media_meta: JSON.stringify(photo()), media_state: null, media_path: null },
      { kind: "media", media: photo(), mediaState: "missing" },
    ],
  ])("is read with %s", (_, columns, fields) => {
    // These values have to agree with the defaults of `message("m")`, against which the result is
    // compared.
    const row = { id: 1, msg_id: "m", conversation_id: "chat", sender_id: "peer", body: "m", sent_at: 100 };
    expect(rowToMessage({ ...row, status: "received", ...columns })).toStrictEqual(
      message("m", { dbId: 1, deleted: false, ...fields }),
    );
  });
});

describe("a stored conversation", () => {
  // In the first case the two members of the wrong type are dropped, and `best`, which is not
  // stored, comes out equal to the length of 3. A length given as a string makes the whole streak
  // undefined.
  it.each([
    ['{"style":"fire","length":3,"anchorAt":"soon","lastPeriod":"1"}', { style: "fire", length: 3, best: 3 }],
    ['{"style":"fire","length":"3"}', undefined],
    ["{", undefined],
  ])("reads the streak %s", (streak, expected) => {
    // The unknown type and the members that are no list stay the same in every case, so they are
    // seen to fall back whatever the streak holds.
    const meta = rowToMeta({ id: "chat", type: "channel", members: "{}", streak });
    expect([meta.streak, meta.type, meta.members]).toStrictEqual([expected, "direct", undefined]);
  });
});
