/*
 * Walks over the conversations and pushes a reminder where a streak is about to break. Whether one
 * is due is decided once for the conversation, from the phase of the streak and the time left in
 * its period. Who gets it is then decided member by member.
 */
import { periodLeftMs, type StreakConfig, streakPhase } from "../../src/wire/streakTime";
import { accountOf } from "../accounts/accounts";
import type { Backend } from "../backend";
import { isReadOnly } from "../chats/conversations";
import { HOUR_MS } from "../core/time";
import { pushToAccount } from "../push/pushes";
import type { Conversation } from "../state/conversation";
import { streakConfig } from "./config";
import { presentPeriod } from "./counting";

const REMIND_BEFORE_MS = 4 * HOUR_MS;

export function remindOfStreaks(backend: Backend): void {
  const config = streakConfig(backend);
  if (!config.enabled) return;
  for (const conversation of backend.state.conversations.values()) remind(backend, conversation, config);
}

/** Near the end of a gray or half-written period, those who have not written hear of it once. */
function remind(backend: Backend, conversation: Conversation, config: StreakConfig): void {
  const { id: conversationId, streak, members } = conversation;
  if (!streak || conversation.closed) return;
  const now = backend.now();
  const leftMs = periodLeftMs(streak, now, config.pauses);
  if (leftMs === null || leftMs > REMIND_BEFORE_MS) return;

  const period = presentPeriod(streak, now, config.pauses);
  // A half written in an earlier period says nothing about this one, so it excuses nobody.
  const writerId = streak.halfDayPeriod === period ? streak.halfDayBy : undefined;
  const { kind } = streakPhase(streak, now, config);
  const isAtRisk = kind === "gray" || (kind === "alive" && writerId !== undefined);
  // Period numbers start again when a streak begins anew, so the anchor is needed to tell its
  // period 3 from an earlier period 3.
  const periodName = `${streak.anchorAt} ${period}`;
  if (!isAtRisk || conversation.streakRemindedIn === periodName) return;

  conversation.streakRemindedIn = periodName;
  // Rounded up: 2.5 hours left are announced as 3, and the last ten minutes as 1.
  const hoursLeft = String(Math.ceil(leftMs / HOUR_MS));
  for (const { userId, streakHidden, muteUntil, visible } of members.values()) {
    const account = accountOf(backend, userId);
    const wantsQuiet = streakHidden || !visible || (muteUntil !== null && Date.parse(muteUntil) > now);
    if (userId === writerId || wantsQuiet || isReadOnly(conversation, account)) continue;
    pushToAccount(backend, account, { type: "streak_reminder", conversationId, hoursLeft });
  }
}
