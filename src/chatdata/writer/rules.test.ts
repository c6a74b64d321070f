/*
 * Pins down, by direct calls with small literal inputs, how a preview is cut, how an item of the
 * server's list is merged into the local conversation, and how a security notice is worded. The
 * merge cases share a minimal `item` and the `local` conversation; each row overlays the few
 * fields that it is about. The current time is passed in as 777, or as the age of the notice, so
 * these results do not hang on the clock.
 */
import { describe, expect, it } from "vitest";
import { message } from "../../../tests/support/chatDatabase";
import type { ConversationMeta } from "../model/conversation";
import { previewOf } from "./conversationRules";
import type { ServerConversationItem } from "./inputs";
import { type PeerSecurityEvent, peerSecurityText, unconfirmedNoticeActive } from "./peerSecurity";
import { mergeServerItem } from "./serverListMerge";

const iso = (ms: number) => new Date(ms).toISOString();

describe("a conversation's preview", () => {
  // The limit is 80 UTF-16 units, prefix included, and the ellipsis comes on top. "Вы: " takes 4,
  // so 77 letters make 81 and are cut to 76. After 79 letters an emoji fills units 80 and 81; a
  // cut at 80 would leave half of it, so it goes as a whole.
  it.each([
    ["stays whole at the limit", "a".repeat(80), false, "a".repeat(80)],
    ["counts the own prefix", "a".repeat(77), true, `Вы: ${"a".repeat(76)}…`],
    ["never ends in half an emoji", `${"a".repeat(79)}😀`, false, `${"a".repeat(79)}…`],
  ])("%s", (_, body, own, preview) => {
    expect(previewOf(message("m", { body }), own)).toBe(preview);
  });
});

describe("merging a conversation of the server's list", () => {
  const item: ServerConversationItem = { id: "chat", conversationType: "group", createdAt: iso(10) };
  // Doubles as the stored conversation and as the base of what is expected. Its time of 50 is what
  // the rows play against: 49 is behind it, 51 ahead.
  const local: ConversationMeta = {
    id: "chat",
    type: "group",
    lastMessageAt: 50,
    lastMessagePreview: "",
    unreadCount: 0,
  };
  const streak = { style: "fire", length: 2, best: 3 };
  const far = Date.UTC(2999, 0);

  it.each<[string, Partial<ServerConversationItem>, Partial<ConversationMeta>]>([
    ["at its creation", { title: null, closed: false }, { lastMessageAt: 10 }],
    ["now, when no time can be read", { createdAt: "once" }, { lastMessageAt: 777 }],
    [
      "with all that the server knows",
      { lastMessageAt: iso(20), muteUntil: iso(far), streak: { ...streak, hidden: true }, readOnly: true },
      { lastMessageAt: 20, muteUntil: far, streak, streakHidden: true, readOnly: true },
    ],
  ])("creates it %s", (_, fields, expected) => {
    // `toStrictEqual` tells a missing key from one that is undefined, so a null title or `closed:
    // false` must leave no key behind.
    expect(mergeServerItem(null, { ...item, ...fields }, 777)?.meta).toStrictEqual({ ...local, ...expected });
  });

  it.each<[string, Partial<ConversationMeta>, Partial<ServerConversationItem>]>([
    ["a stored title", { title: "Mine" }, { title: "Listed" }],
    [
      "marks and times that are further on",
      { peerReadUpTo: 9 },
      { outboxReadUpTo: iso(8), lastMessageAt: iso(49) },
    ],
    ["restrictions", { readOnly: true, closed: true }, { readOnly: false, closed: false }],
    ["a streak that the item does not speak of", { streak, streakHidden: true }, {}],
    ["an equal streak", { streak: { best: 3, length: 2, style: "fire" } }, { streak }],
  ])("leaves alone %s", (_, stored, fields) => {
    // Without `authoritative`, a restriction that the item denies stays in force.
    expect(mergeServerItem({ ...local, ...stored }, { ...item, ...fields }, 777)).toBeNull();
  });

  it.each<[string, Partial<ConversationMeta>, Partial<ServerConversationItem>, Partial<ConversationMeta>]>([
    ["fills in a title", {}, { title: "Listed" }, { title: "Listed" }],
    [
      "moves forward",
      {},
      { outboxReadUpTo: iso(9), lastMessageAt: iso(51) },
      { peerReadUpTo: 9, lastMessageAt: 51 },
    ],
    ["clears a pin, and a mute that is over", { muteUntil: far, pinnedAt: 1 }, { muteUntil: iso(5) }, {}],
    ["clears a streak", { streak, streakHidden: true }, { streak: null }, {}],
    ["lifts a restriction when it is authoritative", { closed: true }, { closed: false }, {}],
  ])("%s", (_, stored, fields, expected) => {
    const patch = mergeServerItem({ ...local, ...stored }, { ...item, ...fields }, 777, {
      authoritative: true,
    });
    // The stored fields are missing from the expected `meta`, so a cleared one must be gone. The
    // order of `changed` counts too: `lastMessageAt` comes last.
    expect(patch).toStrictEqual({
      meta: { ...local, ...expected },
      changed: Object.keys({ ...stored, ...expected }),
    });
  });
});

describe("a peer's security notice", () => {
  // Built from local time, with months counted from 0, so the expected hours hold in any time
  // zone.
  const march = (day: number, hour: number) => new Date(2026, 2, day, hour).toISOString();
  const notice: PeerSecurityEvent = { userId: "peer", event: "phoneChanged", level: "confirmed", at: iso(0) };
  const takeover = { event: "accountCompromised", from: march(5, 9) };

  // An end on the same day is worded without its date. The dots stand in when there is no window:
  // either the end lies before the start, or the event is not "accountCompromised", even though
  // its level is and its times can be read.
  it.each<[Partial<PeerSecurityEvent>, string | undefined, string]>([
    [{}, undefined, "Участник сменил телефон"],
    [{ level: "unconfirmed" }, "Иван", "Иван сменил телефон без подтверждения"],
    [{ ...takeover, to: march(5, 18) }, "Иван", "Аккаунт Иван был захвачен с 5 марта 09:00 по 18:00 —"],
    [
      { ...takeover, to: march(6, 1) },
      undefined,
      "собеседника был захвачен с 5 марта 09:00 по 6 марта 01:00 —",
    ],
    [{ ...takeover, to: march(4, 1) }, "Иван", "захвачен с … по … —"],
    [{ ...takeover, event: "other", level: "compromised", to: march(6, 1) }, "Иван", "захвачен с … по … —"],
  ])("words %j", (fields, name, text) => {
    expect(peerSecurityText({ ...notice, ...fields }, name)).toContain(text);
  });

  it("calls a change of number unconfirmed for a week", () => {
    const week = 7 * 86_400_000;
    const unconfirmed = { ...notice, level: "unconfirmed" };
    // The notice dates from time 0, so each number is its age; at exactly one week it has run out.
    expect([week - 1, week].map((time) => unconfirmedNoticeActive(unconfirmed, time))).toEqual([true, false]);
  });
});
