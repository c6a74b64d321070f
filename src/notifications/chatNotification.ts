import { diagLog } from "../foundation/diagnostics/diagLog";
import { t } from "../foundation/i18n/translate";
import { now } from "../platform/clock";
import { type LocalNotification, Notifications } from "../platform/notifications";
import { currentStay } from "../session/account/stay";
import { toFileUri, waitForMediaPreviewPath } from "./mediaPreviewPath";
import { showGeneralNotification } from "./notification";
import { chatNotificationId, isChatSeen } from "./seenChat";

export interface ChatNotificationOptions {
  /** The thread opens under this title. */
  chatTitle?: string;
  /** The server's id of the message that is quoted. */
  messageId?: string;
  largeIcon?: string;
  onlyAlertOnce?: boolean;
  picture?: string;
  /** Who has said what, for a group. */
  sender?: { name: string; id?: string; icon?: string; text: string };
}

/** How often each conversation's notification has been shown. */
const displayCounts = new Map<string, number>();

function styleOf(
  title: string,
  { picture, sender }: ChatNotificationOptions,
): LocalNotification["android"]["style"] {
  if (picture) return { type: "bigPicture", picture };
  if (!sender) return undefined;
  const { text, ...person } = sender;
  const messages = [{ text, timestamp: now(), person }];
  return { type: "messaging", group: true, title, person: { name: t("chats.you") }, messages };
}

/** A conversation has one notification, which this shows or replaces. Never rejects. */
export async function displayChatNotification(
  conversationId: string,
  title: string,
  body: string,
  options: ChatNotificationOptions = {},
): Promise<void> {
  // The user may have opened the chat or signed out since the push came, and nothing would remove the notification any
  // more.
  if (isChatSeen(conversationId) || currentStay().isOver) return;
  const { chatTitle, messageId, largeIcon, onlyAlertOnce, picture } = options;
  displayCounts.set(conversationId, (displayCounts.get(conversationId) ?? 0) + 1);
  await showGeneralNotification("[chat] не удалось показать уведомление:", {
    id: chatNotificationId(conversationId),
    title,
    body,
    data: { type: "chat_message", conversationId, chatTitle: chatTitle || undefined, messageId },
    avatar: largeIcon,
    android: { onlyAlertOnce, style: styleOf(title, options) },
    ios: { sound: "default", ...(picture && { attachments: [{ url: picture }] }) },
  });
}

/** Draws the picture into the notification that was shown last, unless that is gone or replaced. Never rejects. */
export async function redrawMediaNotificationWithPicture(
  conversationId: string,
  senderId: string,
  msgId: string,
  title: string,
  body: string,
  options: ChatNotificationOptions,
): Promise<void> {
  const ownCount = displayCounts.get(conversationId);
  try {
    const path = await waitForMediaPreviewPath(conversationId, senderId, msgId);
    if (!path) return;
    const displayed = await Notifications.getDisplayed();
    const shown = displayed.find(({ id }) => id === chatNotificationId(conversationId));
    if (!shown)
      return diagLog("push", `BigPicture пропущен: уведомление уже снято (видно ${displayed.length})`);
    // Photos without a caption all have the same body, so the body alone does not tell whose it is.
    if (shown.body !== body || displayCounts.get(conversationId) !== ownCount) {
      return diagLog("push", "BigPicture пропущен: текст уведомления заменён новым сообщением");
    }
    const withPicture = { ...options, onlyAlertOnce: true, picture: toFileUri(path) };
    await displayChatNotification(conversationId, title, body, withPicture);
    diagLog("push", `BigPicture дорисован msgId=${msgId}`);
  } catch (error) {
    console.warn("[chat] дорисовка уведомления картинкой не удалась:", error);
  }
}
