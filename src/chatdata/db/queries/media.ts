import { withoutAbsent } from "../../../content/envelope/members";
import type { MediaDescriptor, MediaKind } from "../../../content/envelope/payloads";
import type { ChatMessage, MediaIndexEntry, MediaState, MessageCursor } from "../../model/message";
import { type Column, json, jsonColumn, number, optionalText, text } from "../rows/columns";
import { rowToMessage } from "../rows/messageRow";
import { assignments, placeholders, type Sql, type SqlFragment, type SqlRow, valueRows } from "../sql";
import {
  AT_ADDRESS,
  cursorWhere,
  IN_CONVERSATION,
  KEPT,
  NEWEST_FIRST,
  OLDEST_FIRST,
  OWN_WITH_MSG_ID,
} from "./clauses";

/** A message whose media is gone, with the files that it had, for the caller to delete. */
export type DeletedMedia = Pick<
  ChatMessage,
  "conversationId" | "senderId" | "msgId" | "mediaPath" | "mediaThumbPath"
>;

export function mediaQueries(sql: Sql) {
  return {
    /** Newest first. */
    getMediaMessages(
      conversationId: string,
      kinds: readonly MediaKind[],
      cursor: MessageCursor | null | undefined,
      limit: number,
    ) {
      const where = mediaKindsWhere(conversationId, kinds);
      const before = cursorWhere(cursor);
      return sql.all(
        rowToMessage,
        `SELECT * FROM messages WHERE ${where.text} ${before.text} ${NEWEST_FIRST} LIMIT ?`,
        [...where.params, ...before.params, limit],
      );
    },

    async countMediaMessages(conversationId: string, kinds: readonly MediaKind[]) {
      const where = mediaKindsWhere(conversationId, kinds);
      return (await sql.number(`SELECT count(*) FROM messages WHERE ${where.text}`, where.params)) ?? 0;
    },

    getMediaSentAts(conversationId: string, kinds: readonly MediaKind[]) {
      const where = mediaKindsWhere(conversationId, kinds);
      return sql.all(
        (row) => number(row.sent_at),
        `SELECT sent_at FROM messages WHERE ${where.text}`,
        where.params,
      );
    },

    /** Oldest first. */
    async getMediaIndex(conversationId: string, kinds: readonly MediaKind[]): Promise<MediaIndexEntry[]> {
      const where = mediaKindsWhere(conversationId, kinds);
      // The gallery waits for this, and one text is read several times as fast as ten thousand rows.
      const entries = await sql.first(
        (row) => json(row.entries),
        `SELECT json_group_array(json_array(sender_id, msg_id, sent_at, id)) AS entries
         FROM (SELECT sender_id, msg_id, sent_at, id FROM messages WHERE ${where.text} ${OLDEST_FIRST})`,
        where.params,
      );
      return Array.isArray(entries) ? entries.map(toIndexEntry) : [];
    },

    async isIdOfAnotherSender(conversationId: string, senderId: string, msgId: string) {
      // The plus keeps the planner on the index of ids, away from a walk through the conversation.
      const statement = `SELECT 1 FROM messages WHERE msg_id = ? AND +conversation_id = ? AND sender_id <> ? AND ${KEPT}`;
      return (await sql.number(statement, [msgId, conversationId, senderId])) === 1;
    },

    /** A path that is left out stays; null clears it. */
    updateMediaState(
      conversationId: string,
      senderId: string,
      msgId: string,
      state: MediaState,
      path?: string | null,
      thumbPath?: string | null,
    ) {
      const changes = assignments({ media_state: state, media_path: path, media_thumb_path: thumbPath });
      return sql.run(`UPDATE messages SET ${changes.text} WHERE ${AT_ADDRESS}`, [
        ...changes.params,
        conversationId,
        senderId,
        msgId,
      ]);
    },

    updateMediaMetaByMsgId: (msgId: string, media: MediaDescriptor) =>
      sql.run(`UPDATE messages SET media_meta = ? WHERE ${OWN_WITH_MSG_ID}`, [jsonColumn(media), msgId]),

    /** A message also matches when one of the ids is that of its thumbnail's blob. */
    async markMediaDeletedByBlobIds(
      blobIds: readonly string[],
      state: MediaState = "deleted",
    ): Promise<DeletedMedia[]> {
      if (blobIds.length === 0) return [];
      // LIKE would be wrong here: it ignores case and takes "_" and "%" for wildcards, and a message that
      // matches by mistake loses its files.
      const fragments = valueRows(blobIds.map((id) => [`"blobId":${JSON.stringify(id)}`]));
      const where = `kind = 'media' AND EXISTS (SELECT 1 FROM (VALUES ${fragments.text}) WHERE instr(media_meta, column1))`;
      return sql.atomically(async (tx) => {
        const hits = await tx.all(
          rowToDeletedMedia,
          `SELECT conversation_id, sender_id, msg_id, media_path, media_thumb_path FROM messages
           WHERE ${where} AND ${KEPT}`,
          fragments.params,
        );
        for (const { conversationId, senderId, msgId } of hits) {
          await mediaQueries(tx).updateMediaState(conversationId, senderId, msgId, state, null, null);
        }
        return hits;
      });
    },
  };
}

/** Includes the user's own messages that are still on their way up. `kinds` must not be empty. */
function mediaKindsWhere(conversationId: string, kinds: readonly MediaKind[]): SqlFragment {
  const described = kinds.map(() => "media_meta LIKE ?").join(" OR ");
  const pending = `media_meta IS NULL AND pending_media_kind IN (${placeholders(kinds)})`;
  return {
    text: `${IN_CONVERSATION} AND kind = 'media' AND deleted = 0 AND (${described} OR (${pending}))`,
    params: [conversationId, ...kinds.map((kind) => `%"mediaKind":"${kind}"%`), ...kinds],
  };
}

function toIndexEntry([senderId, msgId, sentAt, dbId]: Column[]): MediaIndexEntry {
  return { senderId: text(senderId), msgId: text(msgId), sentAt: number(sentAt), dbId: number(dbId) };
}

function rowToDeletedMedia(row: SqlRow): DeletedMedia {
  return withoutAbsent({
    conversationId: text(row.conversation_id),
    senderId: text(row.sender_id),
    msgId: text(row.msg_id),
    mediaPath: optionalText(row.media_path),
    mediaThumbPath: optionalText(row.media_thumb_path),
  });
}
