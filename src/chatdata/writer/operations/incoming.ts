/*
 * Stores a batch of received messages and brings the rows of their conversations in step. The
 * inserts come first, since the id returned for each input decides its path. New rows are grouped
 * by conversation, and each group ends in one write of the protocol columns, after the
 * conversation is created if it had no row. Repeats touch no count; the user's own ones can still
 * turn a failed message into a sent one, once the counts are written.
 */
import { type ConversationPatch, PROTOCOL_KEYS, type ProtocolColumns } from "../../model/conversation";
import type { StoredMessage } from "../../model/message";
import { applyFieldPatch, patchOf } from "../../model/patch";
import { type IncomingMessage, incomingMessageOf } from "../inputs";
import { inSuspiciousWindow } from "../peerSecurity";
import type { CommittedIncoming } from "../sink";
import type { WriteContext } from "./context";
import { createConversation } from "./conversations";
import { newestOf, shownInList } from "./lastMessage";
import { setStatus } from "./outgoing";

/** What a batch has newly stored in one conversation. */
interface Arrivals {
  /**
   * First in batch order, not by time; it supplies the type and the starting time when the
   * conversation has to be created.
   */
  first: IncomingMessage;
  items: CommittedIncoming[];
}

/** A message that is already stored is skipped, and does not count as unread. */
export async function appendIncoming(context: WriteContext, inputs: readonly IncomingMessage[]) {
  const { db } = context;
  const conversationIds = new Set(inputs.map(({ conversationId }) => conversationId));
  // Asked for together, these reach the database in one round trip.
  const [windows, dbIds, conversations] = await Promise.all([
    db.getSuspiciousWindows(),
    db.insertMessagesWithIds(inputs.map(incomingMessageOf)),
    Promise.all([...conversationIds].map((id) => db.getConversation(id))),
  ]);

  const committed: CommittedIncoming[] = [];
  const arrived: IncomingMessage[] = [];
  const byConversation = new Map<string, Arrivals>();
  for (const [index, input] of inputs.entries()) {
    // Ids are matched to inputs by position, so the insert must get the inputs in this same order.
    // An empty id means that no new row was stored.
    const dbId = dbIds[index];
    if (!dbId) {
      await db.noteRepeat(input);
      if (input.own) arrived.push(input);
      continue;
    }
    const own = input.own === true;
    const message: StoredMessage = { ...incomingMessageOf(input), dbId };
    if (!own && inSuspiciousWindow(windows, input.senderId, input.sentAt)) {
      // The row is already inserted, so the flag is set both there and on the copy that is handed
      // out; otherwise the two would disagree.
      await db.markSuspiciousById(dbId);
      message.suspicious = true;
    }
    const arrivals = byConversation.get(input.conversationId) ?? { first: input, items: [] };
    byConversation.set(input.conversationId, arrivals);
    arrivals.items.push({ message, own });
    committed.push({ message, own });
  }

  const patches = await Promise.all(
    [...byConversation].map(async ([id, { first, items }]) => {
      const meta = conversations.find((conversation) => conversation?.id === id);
      // A new conversation keeps the change list of its creation, so that its patch also covers
      // the fields that did not exist before.
      const before = meta
        ? { meta, changed: PROTOCOL_KEYS }
        : await createConversation(db, { id, type: first.conversationType }, first.sentAt);
      return countArrivals(context, before, items);
    }),
  );
  // This must wait for the patches: countArrivals writes from the rows read at the start, and
  // would overwrite what setStatus had changed in the meantime.
  const confirmed = await Promise.all(arrived.map((copy) => confirmSent(context, copy)));
  return { committed, patches, confirmed: confirmed.filter((each) => each !== undefined) };
}

/** A message that came from the user's other device as failed had been sent there after all: here is its copy. */
async function confirmSent(context: WriteContext, { msgId, serverId, sentAt }: IncomingMessage) {
  const message = await context.db.getOwnMessageByMsgId(msgId);
  if (message?.status !== "failed") return undefined;
  return setStatus(context, { msgId, status: "sent", serverId, sentAt });
}

async function countArrivals(
  context: WriteContext,
  { meta, changed }: ConversationPatch,
  items: readonly CommittedIncoming[],
): Promise<ConversationPatch> {
  const { db } = context;
  // On equal times the later item of the batch wins: with times 5, 9 and 9 the second 9 is taken.
  const latest = items.reduce((a, b) => (b.message.sentAt < a.message.sentAt ? a : b)).message;
  // With a stored time of 100 and a latest arrival at 90, the preview is read from the database
  // and the time stays 100. Two unread plus three arrivals, one of them own, make four.
  const after: ProtocolColumns = {
    ...shownInList(context, await newestOf(db, meta, latest)),
    // The server's list may have told of a newer message, which is still on its way.
    lastMessageAt: Math.max(meta.lastMessageAt, latest.sentAt),
    unreadCount: meta.unreadCount + items.filter(({ own }) => !own).length,
  };
  const columns = patchOf(after, PROTOCOL_KEYS);
  await db.applyProtocolColumns(meta.id, columns);
  return { meta: applyFieldPatch(meta, columns), changed };
}
