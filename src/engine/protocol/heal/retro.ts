import type { UndecryptableRow } from "../../../chatdata/model/bookkeeping";
import type { MessageEnvelope } from "../../../content/envelope/envelope";
import { parseEnvelope } from "../../../content/envelope/parse";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { yieldIfBusy } from "../../../foundation/async/yieldIfBusy";
import { isFinalFailure, isWrongSender } from "../../e2ee/errors";
import type { Period } from "../period";
import { isCommandEnvelope, isMessageEnvelope } from "../receive/envelopeContent";
import { readContent } from "../receive/readContent";
import { writeCommand } from "../receive/writeCommand";
import { decryptGroupPayload, firstSentAt } from "./megolm";

type Placeholder = Pick<UndecryptableRow, "serverId" | "conversationId" | "senderId" | "sentAt">;

/**
 * Opens the kept messages of a session whose key has just come. One that stays closed is kept. Fails when the
 * storage does, so that the key is held back and starts this again.
 */
export async function retryUndecryptable(
  period: Period,
  {
    conversationId,
    senderKey,
    sessionId,
  }: Pick<UndecryptableRow, "conversationId" | "senderKey" | "sessionId">,
): Promise<void> {
  const { db } = period;
  const rows = await db.getUndecryptable(conversationId, senderKey, sessionId).catch((error) => {
    console.warn("[chat] чтение очереди ретро-расшифровки не удалось:", error);
    throw error;
  });
  if (rows.length === 0) return;
  console.log(`[chat] ключ сессии ${sessionId} на руках — ретро-расшифровка ${rows.length} конвертов`);
  await period.state.ensureThreadLoaded(conversationId);

  for (const row of rows) {
    const label = `ретро-расшифровка ${row.serverId}`;
    await yieldIfBusy();
    try {
      const { plaintext, place } = await decryptGroupPayload(period, row);
      await applyRetroEnvelope(period, { ...row, sentAt: await firstSentAt(period, place) }, plaintext);
      await db.deleteUndecryptable(row.serverId);
      void period.heal.recordHealStat("healedByKey");
    } catch (error) {
      if (!isFinalFailure(error)) throw error;
      if (isWrongSender(error)) await dropForged(period, row);
      else console.warn(`[chat] ${label} не удалась (ключ с позднего индекса?):`, error);
    }
  }
}

async function dropForged(period: Period, placeholder: Placeholder): Promise<void> {
  const { serverId, conversationId, senderId } = placeholder;
  console.warn(`[chat] конверт ${serverId} зашифрован не его отправителем — сообщение отброшено`);
  await period.writer.removeMessage({ conversationId, senderId, msgId: serverId });
  await period.db.deleteUndecryptable(serverId);
}

/**
 * Replaces a placeholder with its decrypted message, or with the notice that it would have got on arrival. If it turns
 * out to be a command, that is applied and the row goes. But a sender who has deleted the message meanwhile sends the
 * deletion in its place, and the row shows that as it does for everybody else.
 */
export async function applyRetroEnvelope(
  period: Period,
  placeholder: Placeholder,
  plaintext: string,
): Promise<void> {
  const { db, writer, sink } = period;
  const { serverId, conversationId, senderId, sentAt } = placeholder;
  const removePlaceholder = () => writer.removeMessage({ conversationId, senderId, msgId: serverId });
  sink.placeholder({ op: "release", conversationId, serverId });
  const envelope = parseEnvelope(plaintext);
  const isOfThisChat = envelope?.conversationId === conversationId;
  if (isOfThisChat && isCommandEnvelope(envelope)) {
    await writeCommand(writer, envelope, { conversationId, senderId, sentAt });
    if (envelope.kind === "delete") {
      const deleted = { msgId: envelope.targetMsgId, kind: "text", body: "" } as const;
      await writer.applyRetroDecrypt({ ...deleted, conversationId, serverId });
    }
    return removePlaceholder();
  }
  if (isOfThisChat && isMessageEnvelope(envelope)) announceLateStart(period, envelope);

  const content = readContent({ id: serverId, conversationId }, envelope, plaintext);
  const holder = await db.getMessageByAddress(conversationId, senderId, content.msgId);
  // The sender has sent it a second time, and that copy could be read.
  if (holder && holder.serverId !== serverId) {
    await db.noteRepeat({ ...holder, sentAt });
    return removePlaceholder();
  }
  await writer.applyRetroDecrypt({ ...content, conversationId, serverId });
}

/** A live-location key that arrives late may belong to a session long over, so it never replaces a stored one. */
function announceLateStart({ hooks }: Period, envelope: MessageEnvelope): void {
  if (envelope.kind === "group_call") hooks.groupCallChanged(envelope.conversationId);
  if (envelope.kind !== "live_location") return;
  bestEffort(
    hooks.liveLocation.rememberKeyIfEmpty(envelope.conversationId, envelope.sessionId, envelope.key),
    "[live] ключ из ретро-конверта не записался:",
  );
}
