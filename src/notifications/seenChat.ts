import { bestEffort } from "../foundation/async/bestEffort";
import { Notifications } from "../platform/notifications";

export const chatNotificationId = (conversationId: string) => `chat-${conversationId}`;
export const streakReminderNotificationId = (conversationId: string) => `streak-reminder-${conversationId}`;

/** The conversation that the user is looking at right now. */
let seenId: string | undefined;

/** Looking at a chat removes its notifications. */
export function noteChatSeen(conversationId: string): void {
  if (seenId === conversationId) return;
  seenId = conversationId;
  for (const id of [chatNotificationId(conversationId), streakReminderNotificationId(conversationId)]) {
    bestEffort(Notifications.cancel(id), "[chat] не удалось снять уведомление чата:");
  }
}

export function noteChatUnseen(): void {
  seenId = undefined;
}

export function isChatSeen(conversationId: string): boolean {
  return seenId === conversationId;
}
