import type { ChatMessage } from "../../model/message";
import { rowToMessage } from "../rows/messageRow";
import type { Sql } from "../sql";
import { IN_CONVERSATION, KEPT } from "./clauses";

/** The first messages to a new contact are stored under the id of the draft until their chat exists. */
export function firstMessageQueries(sql: Sql) {
  return {
    /** In the condition, a semicolon is the character after the colon. */
    getFirstMessages: () =>
      sql.all(
        rowToMessage,
        `SELECT * FROM messages
         WHERE conversation_id > 'draft:' AND conversation_id < 'draft;' AND deleted = 0 AND ${KEPT}`,
      ),

    /** Completes with the messages as they are now stored, oldest first. */
    moveToChat: (draftId: string, conversationId: string): Promise<ChatMessage[]> =>
      sql.atomically(async (tx) => {
        const moved = await tx.all(
          rowToMessage,
          `UPDATE messages SET conversation_id = ?2 WHERE ${IN_CONVERSATION} RETURNING *`,
          [draftId, conversationId],
        );
        await tx.run("UPDATE outgoing_media SET conversation_id = ? WHERE conversation_id = ?", [
          conversationId,
          draftId,
        ]);
        return moved.toSorted((a, b) => a.sentAt - b.sentAt || (a.dbId ?? 0) - (b.dbId ?? 0));
      }),
  };
}
