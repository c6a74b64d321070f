import { getConversation, getMessageByServerId } from "../chatdata/db/forwarded";
import type { LocalNotification } from "../platform/notifications";
import { withdrawNotifications } from "./withdraw";

/** After a deletion no notification may go on quoting the message, and none may lead into a chat that is gone. */
export function withdrawStaleNotifications(conversationId: string): Promise<void> {
  return withdrawNotifications(
    (data) => data.conversationId === conversationId && isStale(conversationId, data),
  );
}

async function isStale(conversationId: string, { messageId }: LocalNotification["data"]): Promise<boolean> {
  return messageId ? isMessageGone(messageId) : !(await getConversation(conversationId));
}

/** Its author may have deleted the message, or the user its chat. */
export async function isMessageGone(messageId: string): Promise<boolean> {
  const message = await getMessageByServerId(messageId);
  return !message || message.deleted === true;
}
