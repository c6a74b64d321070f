import type { ChatDb } from "../../db/chatDb";
import { type ConversationPatch, PROTOCOL_KEYS } from "../../model/conversation";
import type { StoredMessage } from "../../model/message";
import { applyFieldPatch, patchOf } from "../../model/patch";
import { afterIncoming, protocolOf } from "../conversationRules";
import { type IncomingMessage, incomingMessageOf } from "../inputs";
import { inSuspiciousWindow } from "../peerSecurity";
import type { CommittedIncoming } from "../sink";
import type { WriteContext } from "./context";
import { createConversation } from "./conversations";

/** What a batch has newly stored in one conversation. */
interface Arrivals {
  first: IncomingMessage;
  items: CommittedIncoming[];
}

/** A message that is already stored is skipped, and does not count as unread. */
export async function appendIncoming(context: WriteContext, inputs: readonly IncomingMessage[]) {
  const { db } = context;
  const [windows, dbIds] = await Promise.all([
    db.getSuspiciousWindows(),
    db.insertMessagesWithIds(inputs.map(incomingMessageOf)),
  ]);

  const committed: CommittedIncoming[] = [];
  const byConversation = new Map<string, Arrivals>();
  for (const [index, input] of inputs.entries()) {
    const dbId = dbIds[index];
    if (!dbId) {
      await db.noteRepeat(input);
      continue;
    }
    const own = input.own === true;
    const message: StoredMessage = { ...incomingMessageOf(input), dbId };
    if (!own && inSuspiciousWindow(windows, input.senderId, input.sentAt)) {
      await db.markSuspiciousById(dbId);
      message.suspicious = true;
    }
    const arrivals = byConversation.get(input.conversationId) ?? { first: input, items: [] };
    byConversation.set(input.conversationId, arrivals);
    arrivals.items.push({ message, own });
    committed.push({ message, own });
  }

  // The conversations are updated concurrently, so that their statements reach the database in one round trip.
  const patches = await Promise.all([...byConversation.values()].map((each) => countArrivals(context, each)));
  return { committed, patches };
}

async function countArrivals(
  { db, preview }: WriteContext,
  { first, items }: Arrivals,
): Promise<ConversationPatch> {
  const { meta, changed } = await findOrCreateConversation(db, first);
  const after = items.reduce(
    (protocol, { message, own }) =>
      afterIncoming(protocol, { msgId: message.msgId, sentAt: message.sentAt, own }, preview(message, own)),
    protocolOf(meta),
  );
  const columns = patchOf(after, PROTOCOL_KEYS);
  await db.applyProtocolColumns(meta.id, columns);
  return { meta: applyFieldPatch(meta, columns), changed };
}

async function findOrCreateConversation(db: ChatDb, input: IncomingMessage): Promise<ConversationPatch> {
  const meta = await db.getConversation(input.conversationId);
  if (meta) return { meta, changed: PROTOCOL_KEYS };
  return createConversation(db, { id: input.conversationId, type: input.conversationType }, input.sentAt);
}
