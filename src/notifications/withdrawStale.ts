import { getConversation, getMessageByServerId } from "../chatdata/db/forwarded";
import { type LocalNotification, Notifications } from "../platform/notifications";

/** After a deletion no notification may go on quoting the message, and none may lead into a chat that is gone. */
export async function withdrawStaleNotifications(conversationId: string): Promise<void> {
  const shown = await Notifications.getDisplayed();
  await Promise.all(
    shown.map(async ({ id, data }) => {
      if (id && data.conversationId === conversationId && (await isStale(conversationId, data)))
        await Notifications.cancel(id);
    }),
  );
}

async function isStale(conversationId: string, { messageId }: LocalNotification["data"]): Promise<boolean> {
  if (!messageId) return !(await getConversation(conversationId));
  const message = await getMessageByServerId(messageId);
  return !message || message.deleted === true;
}
