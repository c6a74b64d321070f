import { chatWriter } from "../../../chatdata/chatData";
import { chatDbLazy } from "../../../chatdata/db/handle";
import type { SqlRow } from "../../../chatdata/db/sql";
import type { ReadMark, UndecryptableRow } from "../../../chatdata/model/bookkeeping";
import { isUndecryptablePlaceholder, parseHiddenNotice } from "../../../chatdata/model/message";
import type { HeldChange } from "../../../chatdata/writer/inputs";
import { requestPlaceholderAgain } from "../../../engine/chatEngine";
import { bestEffort } from "../../../foundation/async/bestEffort";
import type { Stay } from "../../../session/account/stay";
import type { ArchiveTable } from "./format";

/** A message that arrives during the import waits for such a write. */
const CHATS_PER_WRITE = 100;

interface OtherMark {
  unreadCount: number;
  /** What came while the archive was written may be in it, but was not counted. */
  countedAt: number;
  receivedAt: number[];
}

/**
 * Takes in a history beside the one that is here, each of which can know more than the other. The database lets the newer
 * version of a row win. What an import by rows cannot do is done once they are all there, in `settle`.
 */
export function createMerge(stay: Stay) {
  const db = stay.guard(chatDbLazy);
  const writer = stay.guard(chatWriter);
  const tombstones: SqlRow[] = [];
  const changes: HeldChange[] = [];
  const unopened: UndecryptableRow[] = [];
  const others = new Map<string, OtherMark>();
  let ownMarks: ReadMark[] | undefined;

  function note(table: ArchiveTable, row: SqlRow): void {
    if (table === "conversations") {
      const [unreadCount, countedAt] = [Number(row.unread_count), Number(row.last_message_at)];
      others.set(String(row.id), { unreadCount, countedAt, receivedAt: [] });
    }
    if (table !== "messages") return;
    if (row.deleted) return void tombstones.push(row);
    const other = others.get(String(row.conversation_id));
    const sentAt = Number(row.sent_at);
    const isCounted = row.status === "received" && row.kind !== "system" && sentAt <= (other?.countedAt ?? 0);
    if (isCounted) other?.receivedAt.push(sentAt);
  }

  /** A deletion takes the files and the reactions along. */
  async function applyDeletions(): Promise<void> {
    const messages = await Promise.all(
      tombstones.map((row) =>
        db.getMessageByAddress(String(row.conversation_id), String(row.sender_id), String(row.msg_id)),
      ),
    );
    for (const [index, message] of messages.entries()) {
      if (!message || message.deleted) continue;
      const { conversationId, senderId, msgId } = message;
      const notice = parseHiddenNotice(tombstones[index]?.deleted_notice);
      await writer.applyDelete({ conversationId, senderId, targetMsgId: msgId, notice });
    }
  }

  /**
   * The other device may have got the key since, or be gone. An edit or a deletion waits without a row. Its author answers
   * only once a minute, so all of them are stored before the first is asked for.
   */
  async function askForKeys(): Promise<void> {
    const waiting: UndecryptableRow[] = [];
    for (const envelope of unopened) {
      const message = await db.getMessageByServerId(envelope.serverId);
      const isOpened = message
        ? !isUndecryptablePlaceholder(message)
        : await db.hasIngested(envelope.serverId);
      if (isOpened) continue;
      await db.insertUndecryptable(envelope);
      waiting.push(envelope);
    }
    for (const { conversationId, serverId } of waiting)
      bestEffort(requestPlaceholderAgain(conversationId, serverId), "[backup] ключ сообщения не запрошен:");
  }

  return {
    async importRows(table: ArchiveTable, rows: readonly SqlRow[]): Promise<void> {
      for (const row of rows) note(table, row);
      if (table === "messages") ownMarks ??= await db.readMarks();
      await db.importRows(table, rows);
    },

    takeChange: (change: HeldChange): void => void changes.push(change),
    /** The ciphertexts of a deleted chat outlast it. */
    takeUnopened(envelope: UndecryptableRow): void {
      if (others.has(envelope.conversationId)) unopened.push(envelope);
    },

    async settle(): Promise<void> {
      const marks = (ownMarks ?? (await db.readMarks())).map((mark) => {
        const readThere = readUpTo(others.get(mark.conversationId));
        return { ...mark, readUpTo: Math.max(mark.readUpTo, readThere) };
      });
      while (marks.length > 0) await writer.followImport(marks.splice(0, CHATS_PER_WRITE));
      // Each of these lowers the count of what is unread, if its message was.
      await applyDeletions();
      for (const change of [...changes, ...(await db.listHeldChanges())]) {
        if (change?.edit) await writer.applyEdit(change.edit);
        if (change?.deletion) await writer.applyDelete(change.deletion);
      }
      await askForKeys();
    },
  };
}

/** The unread messages are the newest received ones. */
function readUpTo(other: OtherMark | undefined): number {
  return other?.receivedAt.sort((a, b) => b - a)[other.unreadCount] ?? 0;
}
