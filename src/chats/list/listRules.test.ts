/*
 * Checks the pure rules behind the list on plain data, without rendering: the order of chats, the
 * pinned block and its row offsets, the search over chats and contacts, the splitting of a preview
 * and the delivery mark. The ordering and search cases share one set of chats, whose times and
 * pins are chosen so that each rule changes the result.
 */
import { describe, expect, it } from "vitest";
import { statusGlyph } from "../../chatdata/thread/statusGlyph";
import type { PersonCard } from "../contacts/personCards";
import { itemKey } from "./listItems";
import { buildSearchRows, pinnedBlockPosition, sortChatRows } from "./listRules";
import { splitPreviewGlyph } from "./previewParts";
import { rowLayout } from "./rows/rowMetrics";

const chat = (id: string, lastMessageAt: number, more: { pinnedAt?: number; peerUserId?: string } = {}) =>
  ({ id, type: "direct", lastMessageAt, lastMessagePreview: "", unreadCount: 0, ...more }) as const;

/**
 * Two chats share the time 30 to show that sorting is stable, and the pinned ones are the oldest,
 * so that only their pins can lift them.
 */
const CHATS = [
  chat("Борис", 30, { peerUserId: "boris" }),
  chat("Поход", 10, { pinnedAt: 1 }),
  chat("Вера", 50),
  chat("Семья", 5, { pinnedAt: 2 }),
  chat("Глеб", 30),
];

describe("the order of chats", () => {
  const sorted = sortChatRows(CHATS);

  // Pin 2 goes before pin 1 although its message is older, 5 against 10. The rest follow as 50,
  // 30, 30, the last two in their given order.
  it("puts the latest pin on top, then goes by time, and keeps equals as they were", () => {
    expect(sorted.map(({ id }) => id)).toEqual(["Семья", "Поход", "Вера", "Борис", "Глеб"]);
  });

  it("makes one block of the pinned chats, with a gap after it", () => {
    expect([0, 1, 2].map((index) => pinnedBlockPosition(sorted, index))).toEqual([
      { first: true, last: false },
      { first: false, last: true },
      undefined,
    ]);
    // Rows are 100 high and two are pinned, so the third starts at 208: two rows and a gap of 8.
    // The gap is added once, which puts the fourth at 308.
    expect([0, 1, 2, 3].map((index) => rowLayout(index, 100, 2).offset)).toEqual([0, 100, 208, 308]);
  });
});

describe("searching chats and contacts", () => {
  const card = (userId: string, displayName: string, isDeleted = false): PersonCard => ({
    userId,
    displayName,
    userName: `${userId}_z`,
    avatarId: null,
    isDeleted,
  });
  // The first card belongs to the peer of an existing chat and the last is deleted, so only the
  // middle one can ever come out as a contact.
  const cards = [card("boris", "Борис"), card("dasha", "Даша Борисова"), card("gone", "Борис Старый", true)];

  // A blank query matches everything, and the pinned chats then sink to their places by time.
  // "борис" also finds the contact through the surname, and "sha_z" matches in the middle of
  // "dasha_z".
  it.each([
    ["everything, without regard to pins", " ", ["Вера", "Борис", "Глеб", "Поход", "Семья", "contact:dasha"]],
    ["a contact with a chat only as that chat", "борис", ["Борис", "contact:dasha"]],
    ["a chat by its peer's user name", "@captain", ["Борис"]],
    ["a contact by user name", "sha_z", ["contact:dasha"]],
  ])("lists %s", (_, query, keys) => {
    const rows = buildSearchRows(sortChatRows(CHATS), cards, query, {
      titleOf: ({ id }) => id,
      peerOf: ({ peerUserId }) => peerUserId,
      nickOf: ({ peerUserId }) => peerUserId && "captain",
    });
    expect(rows.map(itemKey)).toEqual(keys);
  });
});

describe("a preview", () => {
  // The third case has a variation selector after the emoji, which must not end up in the label.
  // In the last one the emoji is not at the start, so it stays part of the text.
  it.each([
    ["Вы: 📷 Фото", { lead: "Вы: ", glyph: "photo", label: "Фото", text: "" }],
    ["🎬 Видео · море · утро", { lead: "", glyph: "video", label: "Видео", text: " · море · утро" }],
    ["⏺\uFE0F Видеосообщение", { lead: "", glyph: "videoNote", label: "Видеосообщение", text: "" }],
    ["Вы: смотри 📷 · тут", { lead: "Вы: ", label: "", text: "смотри 📷 · тут" }],
  ])("%s is taken apart", (preview, parts) => {
    expect(splitPreviewGlyph(preview, "Вы: ")).toEqual(parts);
  });
});

describe("the delivery mark of a message sent at 10", () => {
  // A mark equal to the sending time already covers the message. Without marks a sent message has
  // one tick, a failed one ignores the marks, and a received one gets nothing.
  it.each([
    ["sent", { peerReadUpTo: 10 }, { glyph: " ✓✓", read: true, ticks: 2 }],
    ["sent", { peerReadUpTo: 9, peerDeliveredUpTo: 10 }, { glyph: " ✓✓", read: false, ticks: 2 }],
    ["sent", undefined, { glyph: " ✓", read: false, ticks: 1 }],
    ["failed", { peerReadUpTo: 10 }, { glyph: " !", read: false }],
    ["received", { peerReadUpTo: 10 }, undefined],
  ] as const)("%s with %j", (status, marks, glyph) => {
    expect(statusGlyph({ status, sentAt: 10 }, marks)).toEqual(glyph);
  });
});
