import { chatWriter } from "../chatdata/chatData";
import { readDbKey } from "../chatdata/db/dbKey";
import { removeAccountMedia } from "../chatdata/files/mediaDirectory";
import { type ChatMessage, isMediaGone } from "../chatdata/model/message";
import { currentStay } from "../session/account/stay";

/**
 * Work on a file takes long, and meanwhile the message may be deleted or the user may sign out.
 * The returned function says whether a result may still be kept; otherwise deleted media would come back.
 */
export function watchWanted({
  conversationId,
  senderId,
  msgId,
}: Pick<ChatMessage, "conversationId" | "senderId" | "msgId">): () => Promise<boolean> {
  const stay = currentStay();
  return async () => {
    if (stay.isOver) return false;
    // Reading in the writer's turn sees every deletion that was asked for before.
    const stored = await chatWriter.enqueue("checkMediaWanted", (db) =>
      db.getMessageByAddress(conversationId, senderId, msgId),
    );
    return !!stored && !stored.deleted && !isMediaGone(stored.mediaState) && !stay.isOver;
  };
}

/** Work that outlasts its account's wipe makes the media directory anew, so it has to remove that again. */
export async function sweptIfWiped<Result>(work: () => Promise<Result>): Promise<Result> {
  const stay = currentStay();
  try {
    return await work();
  } finally {
    if (stay.isOver && stay.userId && (await isWiped(stay.userId))) await removeAccountMedia(stay.userId);
  }
}

/** A wipe removes the key before the media: while the key is there, their removal has yet to come, or never will. */
function isWiped(account: string): Promise<boolean> {
  return readDbKey(account).then(
    (key) => !key,
    (error) => {
      console.warn("[media] ключ базы не прочитан:", error);
      return false;
    },
  );
}
