import { chatWriter } from "../chatdata/chatData";
import { type ChatMessage, isMediaGone } from "../chatdata/model/message";
import { getActiveAccount } from "../session/account/accountScope";

/**
 * Work on a file takes long, and meanwhile the message may be deleted or the user may sign out.
 * The returned function says whether a result may still be kept; otherwise deleted media would come back.
 */
export function watchWanted({
  conversationId,
  senderId,
  msgId,
}: Pick<ChatMessage, "conversationId" | "senderId" | "msgId">): () => Promise<boolean> {
  const account = getActiveAccount();
  return async () => {
    if (getActiveAccount() !== account) return false;
    // Reading in the writer's turn sees every deletion that was asked for before.
    const stored = await chatWriter.enqueue("checkMediaWanted", (db) =>
      db.getMessageByAddress(conversationId, senderId, msgId),
    );
    return !!stored && !stored.deleted && !isMediaGone(stored.mediaState) && getActiveAccount() === account;
  };
}
