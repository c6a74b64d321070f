/*
 * Checks the pure reaction rules with small hand-made rows and fixed times, without a store or a
 * clock. The chip cases share one set of rows that is listed out of time order, so they exercise
 * the sorting inside the summary as well.
 */
import { describe, expect, it } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import type { ChatMessage } from "../model/message";
import {
  canReact,
  formatReactionCount,
  hiddenReactionCount,
  nextReactionSet,
  reactionChipFace,
  shouldPopMyReaction,
  shownChipCount,
  summarizeReactions,
} from "./reactionRules";

const row = (reactorId: string, reactedAt: number, ...emoji: string[]) => ({
  conversationId: "chat",
  targetSenderId: "anna",
  targetMsgId: "m",
  reactorId,
  emoji,
  reactedAt,
});

// The placeholder is refused because its server id equals the message id m.
it.each<[string, Partial<ChatMessage>, boolean]>([
  ["a received message", {}, true],
  ["a sent one", { status: "sent", serverId: "s" }, true],
  ["one still on its way", { status: "sending" }, false],
  ["a tombstone", { deleted: true }, false],
  ["a system line", { kind: "system" }, false],
  ["a placeholder", { serverId: "m" }, false],
])("knows whether %s takes reactions", (_, fields, expected) => {
  expect(canReact(aMessage("m", fields))).toBe(expected);
});

// A limit of 2 keeps the last two of 👍 😮 😂, so 👍 drops out. A limit of 0 is raised to 1, since
// slice(-0) would keep the whole list.
it.each([
  [["👍"], "👍", undefined, []],
  [["👍"], "😂", undefined, ["😂"]],
  [["👍", "😮"], "😂", 2, ["😮", "😂"]],
  [["👍"], "😂", 0, ["😂"]],
])("turns %j by a tap on %s (limit %s) into %j", (current, emoji, limit, next) => {
  expect(nextReactionSet(current, emoji, limit)).toEqual(next);
});

describe("the chips of a message", () => {
  // By time the order is dima, eva, boris, vera, gleb, me. The double 😢 of eva counts once.
  const rows = [
    row("me", 9, "❤️"),
    row("eva", 5, "😢", "😢"),
    row("dima", 4, "😮"),
    row("gleb", 8, "👍", "❤️"),
    row("boris", 6, "👍"),
    row("vera", 7, "👍", "🙏"),
  ];
  const chips = summarizeReactions(rows, "me");

  it("come own first, then by count, then by their first use", () => {
    expect(chips.map(({ emoji, count }) => emoji + count)).toEqual(["❤️2", "👍3", "😮1", "😢1", "🙏1"]);
    expect(chips[0]).toMatchObject({ mine: true, myReactedAt: 9, reactorIds: ["me", "gleb"] });
    expect(chips[1]?.reactorIds).toEqual(["boris", "vera", "gleb"]);
  });

  it("give the own one a place beside the top three", () => {
    expect(shownChipCount(chips)).toBe(4);
    expect(shownChipCount(summarizeReactions(rows, "stranger"))).toBe(3);
    // Behind the first chip stand 3 + 1 + 1 + 1 reactions: the sum is of reactions, not of chips.
    expect(hiddenReactionCount(chips, 1)).toBe(6);
  });

  it("show avatars for two and a count for three", () => {
    expect(chips.slice(0, 2).map(reactionChipFace)).toEqual([
      { kind: "avatars", userIds: ["me", "gleb"] },
      { kind: "count", label: "3" },
    ]);
  });
});

// 1299 gives 12 tenths and so 1.2K; 12945 gives 129 tenths, and from 100 tenths on the decimal is
// dropped.
it.each([
  [999, "999"],
  [1000, "1K"],
  [1299, "1.2K"],
  [12_945, "12K"],
  [999_999, "999K"],
  [1_500_000, "1.5M"],
])("writes the count %d as %s", (count, label) => {
  expect(formatReactionCount(count)).toBe(label);
});

it("pops the own chip only just after the reaction", () => {
  expect([999, 1000, 2999, 3000].map((now) => shouldPopMyReaction(1000, now))).toEqual([
    false,
    true,
    true,
    false,
  ]);
});
