/*
 * Turns a streak push into a local notification, unless the chat is being looked at, streaks are
 * switched off or the chat hides its streak. The cheap checks on the push come first, then the
 * configuration, and only then the chats and names are read from disk. Each store is asked for its
 * state again after its hydration, so that the checks see the loaded values.
 */
import { useChatStore } from "../../chatdata/chatData";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { chatTitleFor } from "../../chats/contacts/chatTitles";
import { useContactsStore } from "../../chats/contacts/contactsStore";
import { loadPhoneBookNames } from "../../chats/phoneBook/names";
import { t } from "../../foundation/i18n/translate";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import { showGeneralNotification } from "../notification";
import { isChatSeen, streakReminderNotificationId } from "../seenChat";
import { type PushPayload, positiveNumber } from "./payload";

/** The hours are rounded up. */
export function parseStreakReminder(push: PushPayload): { conversationId: string; hoursLeft: number } | null {
  const { conversationId } = push;
  const hoursLeft = positiveNumber(push.hoursLeft);
  // Text such as "2.1" becomes 3 hours. Zero, negative or unreadable hours give null, as does a
  // missing conversation, and no reminder is shown.
  return conversationId && hoursLeft ? { conversationId, hoursLeft: Math.ceil(hoursLeft) } : null;
}

export function streakReminderCopy(name: string | undefined, hours: number): { title: string; body: string } {
  const body = name ? t("streak.reminder.body", { name, hours }) : t("streak.reminder.bodyNoName", { hours });
  return { title: t("streak.reminder.title"), body };
}

/** In a run without a screen nobody else has read them. */
async function loadChatsAndNames(): Promise<void> {
  try {
    // The first failure ends the wait for all four. The reminder still goes on with whatever has
    // been loaded by then.
    await Promise.all([
      useChatStore.getState().hydrate(),
      useUserDirectoryStore.getState().hydrate(),
      useContactsStore.getState().hydrate(),
      loadPhoneBookNames(),
    ]);
  } catch (error) {
    console.warn("[streak] не удалось прочитать чаты и имена с диска:", error);
  }
}

/** Never rejects. */
export async function showStreakReminder(push: PushPayload): Promise<void> {
  const reminder = parseStreakReminder(push);
  if (!reminder || isChatSeen(reminder.conversationId)) return;
  const { conversationId, hoursLeft } = reminder;

  await useAppConfigStore.getState().hydrate();
  if (!useAppConfigStore.getState().config.streaks.enabled) return;
  await loadChatsAndNames();
  // A chat that is not in the store does not count as hidden, so its reminder is still shown.
  if (useChatStore.getState().conversations[conversationId]?.streakHidden) return;

  const chatTitle = chatTitleFor(conversationId);
  await showGeneralNotification("[streak] не удалось показать напоминание о серии:", {
    id: streakReminderNotificationId(conversationId),
    ...streakReminderCopy(chatTitle, hoursLeft),
    data: { type: "streak_reminder", conversationId, chatTitle },
    android: { importance: "default" },
    ios: {},
  });
}
