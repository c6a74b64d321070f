/*
 * Checks how a window of messages becomes the rows of a thread, and how those rows, reply previews
 * and series texts are read. Test messages get their place in the window as id, and the built rows
 * are folded into one line of text, so that an expectation shows days, runs, albums and dividers
 * at a glance. No test here leaves state behind for another, so their order is free.
 */
import { describe, expect, it } from "vitest";
import { aMessage, asMedia } from "../../../tests/support/messages";
import type { ChatMessage } from "../model/message";
import { chatReplySnippet, chatReplyThumbPath } from "./replyPreview";
import { seriesRichText } from "./seriesText";
import { buildThreadItems, type ThreadItem } from "./threadItems";
import { refreshVisibleItems, threadIndexOf, threadItemKey } from "./threadLookup";

type Fields = Partial<ChatMessage>;

/**
 * Local time, because rows are divided at local midnight. Noon leaves room to add an hour without
 * reaching the next day.
 */
const NOON = new Date(2020, 4, 1, 12).getTime();
const NEXT_DAY = new Date(2020, 4, 2).getTime();
const text: Fields = { groupId: "series" };
const photo: Fields = { ...text, ...asMedia("photo") };
/**
 * There is no media record here, only a pending kind; such messages must still count as videos and
 * form an album.
 */
const video: Fields = { ...text, kind: "media", pendingMediaKind: "video" };

/**
 * The fields are spread last, so a case can replace the common time.
 */
const windowOf = (...all: Fields[]) => all.map((fields, n) => aMessage(`${n}`, { sentAt: NOON, ...fields }));

/** Top down; "(" opens a run, ")" closes it, "+" is continued by the next bubble. */
function sketch(items: ThreadItem[]): string {
  // Rows are built newest first, so a reversed copy is read; the items themselves keep their order
  // for the caller.
  const rows = items.toReversed().map((item) => {
    if (item.type === "day" || item.type === "unread") return item.type;
    const ids = item.type === "msg" ? item.m.msgId : `${item.ms[0].msgId}..${item.ms.at(-1)?.msgId}`;
    return `${item.firstOfRun ? "(" : ""}${ids}${item.continued ? "+" : ""}${item.lastOfRun ? ")" : ""}`;
  });
  return rows.join(" ");
}

describe("the rows of a thread", () => {
  // Eleven photos fill one collage of ten, and the one left over becomes a plain message, hence
  // "10" and not "10..10". A pause of 61,000 ms is over the limit of 60,000, but it splits an
  // album only when another series stands between.
  it.each<[string, Fields[], string]>([
    ["nothing", [], ""],
    ["one sender, an hour apart", [{}, { sentAt: NOON + 3_600_000 }], "day (0 1)"],
    ["two senders", [{}, { senderId: "boris" }], "day (0) (1)"],
    ["system lines", [{}, { kind: "system" }, { kind: "system" }, {}], "day (0) (1) (2) (3)"],
    ["eleven photos", Array(11).fill(photo), "day (0..9 10)"],
    ["twelve photos", Array(12).fill(photo), "day (0..9 10..11)"],
    ["an album and its long caption", [video, video, text, text], "day (0..1+ 2+ 3)"],
    ["photos mixed with a video", [photo, photo, video], "day (0 1 2)"],
    ["an album with a hole", [photo, { ...photo, deleted: true }, photo, photo], "day (0 1 2..3)"],
    ["an album that somebody wrote into", [photo, { senderId: "boris" }, photo, photo], "day (0..3) (1)"],
    ["an album that goes on late", [photo, {}, { ...photo, sentAt: NOON + 61_000 }], "day (0 1 2)"],
    ["a late album with nothing between", [photo, { ...photo, sentAt: NOON + 61_000 }], "day (0..1)"],
    [
      "an album whose rest is still unsent",
      [photo, { ...photo, status: "sending" }, { ...photo, status: "sending" }, { sentAt: NOON + 61_000 }],
      "day (0 3 1..2)",
    ],
    ["a peer who reuses the group id", [photo, { ...photo, senderId: "boris" }], "day (0) (1)"],
    ["a message that was overtaken on its way", [{ status: "sending" }, { sentAt: NEXT_DAY }], "day (1 0)"],
    ["an album across midnight", [photo, photo, { ...text, sentAt: NEXT_DAY }], "day (0..1) day (2)"],
  ])("for %s", (_, messages, expected) => {
    expect(sketch(buildThreadItems(windowOf(...messages)))).toBe(expected);
  });

  // The divider also ends the run above it and the "+" of a bubble whose text falls below it: with
  // message 3 unread, the album 1..2 closes its run and is not marked as continued.
  it.each([
    ["2", "day (0) unread (1..2+ 3)"],
    ["3", "day (0 1..2) unread (3)"],
    ["0", "day unread (0 1..2+ 3)"],
  ])("put the divider above the whole bubble of unread message %s", (msgId, expected) => {
    expect(sketch(buildThreadItems(windowOf({}, photo, photo, text), { senderId: "anna", msgId }))).toBe(
      expected,
    );
  });

  it("are found by key and by any message they hold", () => {
    const items = buildThreadItems(windowOf({}, photo, photo));
    expect(items.map(threadItemKey)).toEqual(["collage:anna:1", "anna:0", "day-1 мая 2020-anna:0"]);
    // Message 2 is the second photo of the album in row 0. The same id under another sender finds
    // nothing, since an address is sender and id together.
    expect([threadIndexOf(items, "anna", "2"), threadIndexOf(items, "boris", "2")]).toEqual([0, -1]);
  });

  it("on screen are refreshed only after a rebuild", () => {
    const window = windowOf({}, {});
    const items = buildThreadItems(window);
    const rebuilt = buildThreadItems(window.slice(0, 1));
    expect(refreshVisibleItems(items.slice(0, 2), items)).toBeUndefined();
    // Message 1 is gone from the rebuilt rows, so its row is dropped, while message 0 comes back
    // as a new object under its old key.
    expect(refreshVisibleItems(items.slice(0, 2), rebuilt)).toEqual([rebuilt[0]]);
  });
});

describe("a reply preview", () => {
  // The emoji takes two code units, so the 79 letters and the emoji make 81. Cutting at 80 leaves
  // half of it, which is dropped too.
  it.each<[Fields, string]>([
    [{ body: "я".repeat(81) }, "я".repeat(80)],
    [{ body: `${"я".repeat(79)}😺` }, "я".repeat(79)],
    [{ ...photo, body: "я".repeat(61) }, `📷 Фото · ${"я".repeat(60)}`],
    [asMedia("voice", { durationMs: 5000 }), "🎤 Голосовое сообщение"],
    [{ ...photo, deleted: true }, "Сообщение удалено"],
  ])("has a short text (%#)", (fields, snippet) => {
    expect(chatReplySnippet(aMessage("m", fields))).toBe(snippet);
  });

  it.each<[Fields, string | undefined]>([
    [photo, "/file"],
    [{ ...photo, mediaThumbPath: "/thumb" }, "/thumb"],
    [{ ...photo, deleted: true }, undefined],
    [video, undefined],
    [{ ...asMedia("videoNote"), mediaThumbPath: "/thumb" }, "/thumb"],
    [{ ...asMedia("file"), mediaThumbPath: "/thumb" }, undefined],
  ])("shows a picture only where there is one (%#)", (fields, path) => {
    // Each case has a file path unless its fields replace it, so an undefined result comes from
    // the kind or the deletion and not from a lack of files.
    expect(chatReplyThumbPath(aMessage("m", { mediaPath: "/file", ...fields }))).toBe(path);
  });
});

describe("the text of a series", () => {
  const bold = (offset: number, length: number) => ({ type: "bold", offset, length });

  it("joins the parts and moves their entities, dropping one that overruns its part", () => {
    // The first entity ends at 4 in a part of 3 characters and is dropped. The photo without a
    // caption adds no line. "two" starts at 3 + 1 = 4, so its entity moves from 1 to 5.
    const window = windowOf({ body: "outside" }, { ...photo, body: "one", entities: [bold(0, 4)] }, photo, {
      ...text,
      body: "two",
      entities: [bold(1, 2)],
    });
    expect(seriesRichText(window, window[2]!)).toEqual({ body: "one\ntwo", entities: [bold(5, 2)] });
  });

  it("is whole when somebody wrote between its parts", () => {
    // The series is sought among messages of the same sender and group id only, so the stranger's
    // message does not end it.
    const window = windowOf({ ...text, body: "one" }, { senderId: "boris" }, { ...text, body: "two" });
    expect(seriesRichText(window, window[0]!)).toEqual({ body: "one\ntwo" });
  });

  it.each<[string, Fields, Fields]>([
    ["its neighbour is deleted", text, { ...text, deleted: true }],
    ["all are captions", photo, photo],
  ])("is the message's own when %s", (_, own, neighbour) => {
    const window = windowOf({ ...own, body: "own" }, { ...neighbour, body: "other" });
    expect(seriesRichText(window, window[0]!)).toEqual({ body: "own" });
  });
});
