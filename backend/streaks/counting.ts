// This folder keeps the streaks: for how many days in a row two sides of a conversation have both written. The
// server cannot read the messages, but it sees who sends one and when.

import type { ListedConversation, WireStreak } from "../../src/wire/chat";
import { PERIOD_MS, PERIODS_TO_BREAK, periodOf, type StreakPause } from "../../src/wire/streakTime";
import type { Backend } from "../backend";
import { tellMembers } from "../chats/conversations";
import { iso } from "../core/time";
import type { Conversation, Member } from "../state/conversation";
import { streakConfig } from "./config";

const DEFAULT_STYLE = "ring";

/** A conversation in which nobody has written yet has a streak of no length, which can take a style. */
export const streakOf = ({ streak, createdAt }: Conversation): WireStreak =>
  streak ?? { style: DEFAULT_STYLE, length: 0, best: 0, anchorAt: createdAt };

export function listedStreak(
  conversation: Conversation,
  { streakHidden }: Member,
): ListedConversation["streak"] {
  if (!conversation.streak && !streakHidden) return null;
  return { ...streakOf(conversation), hidden: streakHidden ?? false };
}

export const presentPeriod = ({ anchorAt }: WireStreak, now: number, pauses: readonly StreakPause[]) =>
  periodOf(Date.parse(anchorAt), now, pauses);

/** The record without the half of a day. */
export function withoutHalf({ halfDayBy, halfDayPeriod, ...streak }: WireStreak): WireStreak {
  return streak;
}

/** Returns the same record when the message changes nothing. */
export function afterMessage(
  streak: WireStreak,
  senderId: string,
  now: number,
  pauses: readonly StreakPause[],
): WireStreak {
  const period = presentPeriod(streak, now, pauses);
  const { style, best, lastPeriod, halfDayBy, halfDayPeriod } = streak;
  if (lastPeriod !== undefined && lastPeriod >= period) return streak;

  if (halfDayPeriod === period) {
    if (halfDayBy === senderId) return streak;
    const length = streak.length + 1;
    return { ...withoutHalf(streak), length, best: Math.max(best, length), lastPeriod: period };
  }
  const isRunning = lastPeriod !== undefined && period - lastPeriod < PERIODS_TO_BREAK;
  if (isRunning) return { ...streak, halfDayBy: senderId, halfDayPeriod: period };
  return { style, length: 0, best, anchorAt: iso(now), halfDayBy: senderId, halfDayPeriod: 0 };
}

/** The record is replaced and never edited, because the entries in the members' logs share it. */
export function setStreak(
  backend: Backend,
  conversation: Conversation,
  streak: WireStreak,
  restoredBy?: string,
): void {
  conversation.streak = streak;
  tellMembers(backend, conversation, {
    type: "updateChatStreak",
    conversationId: conversation.id,
    streak,
    restoredBy,
    date: iso(backend.now()),
  });
}

export function countMessage(backend: Backend, conversation: Conversation, senderId: string): void {
  const { enabled, pauses } = streakConfig(backend);
  if (!enabled) return;
  const before = streakOf(conversation);
  const after = afterMessage(before, senderId, backend.now(), pauses);
  if (after !== before) setStreak(backend, conversation, after);
}

export function letDayPass(backend: Backend, conversation: Conversation): void {
  const streak = streakOf(conversation);
  setStreak(backend, conversation, { ...streak, anchorAt: iso(Date.parse(streak.anchorAt) - PERIOD_MS) });
}
