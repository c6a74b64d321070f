import type { SuspiciousWindow } from "../../model/bookkeeping";
import { type ConversationPatch, PROTOCOL_KEYS } from "../../model/conversation";
import type { StoredMessage } from "../../model/message";
import { applyFieldPatch, patchOf } from "../../model/patch";
import { afterIncoming, diffProtocol, protocolOf } from "../conversationRules";
import { type IncomingMessage, incomingMessageOf } from "../inputs";
import { inSuspiciousWindow } from "../peerSecurity";
import type { CommittedIncoming } from "../sink";
import type { WriteContext } from "./context";
import { createConversation } from "./conversations";

/** A message that is already stored counts for nothing. Each conversation is written once for the batch. */
export async function appendIncoming(context: WriteContext, inputs: readonly IncomingMessage[]) {
  const { db, preview } = context;
  const windows = await db.getSuspiciousWindows();
  const committed: CommittedIncoming[] = [];
  const patches = new Map<string, ConversationPatch>();

  for (const input of inputs) {
    const message = await storeIncoming(context, input, windows);
    if (!message) continue;
    const own = input.own === true;
    const { meta, changed } = patches.get(input.conversationId) ?? (await startPatch(context, input));
    const after = afterIncoming(protocolOf(meta), { ...message, own }, preview(message, own));
    patches.set(meta.id, { meta: applyFieldPatch(meta, diffProtocol(meta, after)), changed });
    committed.push({ message, own });
  }

  for (const { meta } of patches.values()) {
    await db.applyProtocolColumns(meta.id, patchOf(protocolOf(meta), PROTOCOL_KEYS));
  }
  return { committed, patches: [...patches.values()] };
}

async function storeIncoming(
  { db }: WriteContext,
  input: IncomingMessage,
  windows: readonly SuspiciousWindow[],
): Promise<StoredMessage | undefined> {
  const record = incomingMessageOf(input);
  const dbId = await db.insertMessageWithId(record);
  if (dbId === null) return undefined;
  if (input.own || !inSuspiciousWindow(windows, input.senderId, input.sentAt)) return { ...record, dbId };
  await db.markSuspiciousById(dbId);
  return { ...record, dbId, suspicious: true };
}

async function startPatch({ db }: WriteContext, input: IncomingMessage): Promise<ConversationPatch> {
  const meta = await db.getConversation(input.conversationId);
  if (meta) return { meta, changed: PROTOCOL_KEYS };
  return createConversation(db, { id: input.conversationId, type: input.conversationType }, input.sentAt);
}
