import { bestEffort } from "../foundation/async/bestEffort";
import { Notifications } from "../platform/notifications";
import { isWindowInUse } from "../platform/windowInUse";

export const chatNotificationId = (conversationId: string) => `chat-${conversationId}`;
/** All messages of the service chat share one notification. */
export const SERVICE_CHAT_NOTIFICATION_ID = "service-chat";
export const streakReminderNotificationId = (conversationId: string) => `streak-reminder-${conversationId}`;

/** The conversation that the user is looking at right now. */
let seenId: string | undefined;

function withdraw(id: string): void {
  bestEffort(Notifications.cancel(id), "[chat] не удалось снять уведомление чата:");
}

/** Looking at a chat removes its notifications. */
export function noteChatSeen(conversationId: string): void {
  if (seenId === conversationId) return;
  seenId = conversationId;
  withdraw(chatNotificationId(conversationId));
  withdraw(streakReminderNotificationId(conversationId));
}

export const noteServiceChatSeen = () => withdraw(SERVICE_CHAT_NOTIFICATION_ID);

export function noteChatUnseen(): void {
  seenId = undefined;
}

export function isChatSeen(conversationId: string): boolean {
  // A phone beside the one in use hears up to a second late that the user has left the window.
  return seenId === conversationId && isWindowInUse();
}
