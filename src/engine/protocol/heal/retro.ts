import type { UndecryptableRow } from "../../../chatdata/model/bookkeeping";
import type { Envelope, MessageEnvelope } from "../../../content/envelope/envelope";
import { parseEnvelope } from "../../../content/envelope/parse";
import { yieldIfBusy } from "../../../foundation/async/yieldIfBusy";
import { isFinalFailure, isWrongSender } from "../../e2ee/errors";
import { type ProtocolContext, sessionOver } from "../context";
import { isCommandEnvelope, isMessageEnvelope, rowContentOf } from "../receive/envelopeContent";
import { writeCommand } from "../receive/writeCommand";
import { decryptGroupPayload } from "./megolm";

type Placeholder = Pick<UndecryptableRow, "serverId" | "conversationId" | "senderId" | "sentAt">;

/**
 * Opens the kept messages of a session whose key has just come. One that stays closed is kept. Fails when the
 * storage does, so that the key is held back and starts this again.
 */
export async function retryUndecryptable(
  context: ProtocolContext,
  epoch: number,
  {
    conversationId,
    senderKey,
    sessionId,
  }: Pick<UndecryptableRow, "conversationId" | "senderKey" | "sessionId">,
): Promise<void> {
  const db = await context.db();
  const rows = await db.getUndecryptable(conversationId, senderKey, sessionId).catch((error) => {
    console.warn("[chat] чтение очереди ретро-расшифровки не удалось:", error);
    throw error;
  });
  if (rows.length === 0) return;
  console.log(`[chat] ключ сессии ${sessionId} на руках — ретро-расшифровка ${rows.length} конвертов`);
  await context.state.ensureThreadLoaded(conversationId);

  for (const row of rows) {
    const label = `ретро-расшифровка ${row.serverId}`;
    await yieldIfBusy();
    if (sessionOver(context, epoch, label)) return;
    try {
      const plaintext = await decryptGroupPayload(context, epoch, row);
      if (sessionOver(context, epoch, label)) return;
      await applyRetroEnvelope(context, epoch, row, parseEnvelope(plaintext));
      if (sessionOver(context, epoch, label)) return;
      await db.deleteUndecryptable(row.serverId);
      void context.heal.recordHealStat("healedByKey");
    } catch (error) {
      if (!isFinalFailure(error)) throw error;
      if (isWrongSender(error)) await dropForged(context, epoch, row);
      else console.warn(`[chat] ${label} не удалась (ключ с позднего индекса?):`, error);
    }
  }
}

async function dropForged(context: ProtocolContext, epoch: number, placeholder: Placeholder): Promise<void> {
  const { serverId, conversationId, senderId } = placeholder;
  if (epoch !== context.epoch) return;
  console.warn(`[chat] конверт ${serverId} зашифрован не его отправителем — сообщение отброшено`);
  await context.writer.removeMessage({ conversationId, senderId, msgId: serverId });
  if (epoch === context.epoch) await (await context.db()).deleteUndecryptable(serverId);
}

/**
 * Replaces a placeholder with its decrypted message. If it turns out to be a command, that is applied and the
 * row goes.
 */
export async function applyRetroEnvelope(
  context: ProtocolContext,
  epoch: number,
  placeholder: Placeholder,
  envelope: Envelope | null,
): Promise<void> {
  const { writer, sink } = context;
  const { serverId, conversationId, senderId, sentAt } = placeholder;
  const removePlaceholder = () => writer.removeMessage({ conversationId, senderId, msgId: serverId });
  sink.placeholder({ op: "release", conversationId, serverId });
  if (envelope?.conversationId !== conversationId) {
    return console.warn(`[chat] ретро-конверт ${serverId} не применим — плейсхолдер остаётся`);
  }
  if (isCommandEnvelope(envelope)) {
    await removePlaceholder();
    if (epoch === context.epoch) await writeCommand(writer, envelope, { conversationId, senderId, sentAt });
    return;
  }
  if (!isMessageEnvelope(envelope)) {
    return console.warn(`[chat] ретро-конверт ${serverId} служебного вида — плейсхолдер остаётся`);
  }

  const db = await context.db();
  const holder = await db.getMessageByAddress(conversationId, senderId, envelope.clientMsgId);
  if (epoch !== context.epoch) return;
  announceLateStart(context, envelope);
  // The sender has sent it a second time, and that copy could be read.
  if (holder && holder.serverId !== serverId) {
    await db.noteRepeat({ ...holder, sentAt });
    return removePlaceholder();
  }
  await writer.applyRetroDecrypt({ ...rowContentOf(envelope), conversationId, serverId });
}

/** A live-location key that arrives late may belong to a session long over, so it never replaces a stored one. */
function announceLateStart({ hooks }: ProtocolContext, envelope: MessageEnvelope): void {
  if (envelope.kind === "group_call") hooks.groupCallChanged(envelope.conversationId);
  if (envelope.kind !== "live_location") return;
  hooks.liveLocation
    .rememberKeyIfEmpty(envelope.conversationId, envelope.sessionId, envelope.key)
    .catch((error) => console.warn("[live] ключ из ретро-конверта не записался:", error));
}
