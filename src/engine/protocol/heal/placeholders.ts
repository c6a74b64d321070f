import type { ChatDb } from "../../../chatdata/db/chatDb";
import type { HealRequest, UndecryptableRow } from "../../../chatdata/model/bookkeeping";
import { isUndecryptablePlaceholder } from "../../../chatdata/model/message";
import { isReference, isString, optional } from "../../../content/envelope/members";
import { quietly } from "../../../foundation/async/quietly";
import { t } from "../../../foundation/i18n/translate";
import { isRecord, parseJson } from "../../../foundation/json";
import type { TransportEnvelope } from "../../../wire/hub";
import type { Period } from "../period";
import { directHealId, groupHealId } from "./healRules";
import { megolmMessageIndex } from "./megolm";

/** Keeps a group message's ciphertext until its key comes. Completes with false when the write has failed. */
export async function rememberUndecryptable(
  period: Period,
  envelope: TransportEnvelope,
  sentAt: number,
): Promise<boolean> {
  const { id, encryptedPayload: payload } = envelope;
  const { senderKey, sessionId } = readPayload(payload);
  if (!senderKey || !sessionId) return true;
  const kept = { senderKey, sessionId, payload, sentAt };
  return remember(period, envelope, kept, `нечитаемый конверт ${id} не сохранён для ретро-расшифровки`);
}

/**
 * Only the message's place is kept, because an olm message cannot be decrypted later and has to be sent
 * again.
 */
export function rememberUndecryptableDirect(
  period: Period,
  envelope: TransportEnvelope,
  sentAt: number,
): Promise<boolean> {
  const { id, encryptedPayload } = envelope;
  const kept = { senderKey: readPayload(encryptedPayload).senderKey, sessionId: "", payload: "", sentAt };
  return remember(period, envelope, kept, `нечитаемое личное ${id} не поставлено на повтор`);
}

/** The ciphertexts stay, so a key that comes even later still opens them. */
export async function markPlaceholdersUnavailable(period: Period, request: HealRequest): Promise<void> {
  const rows = await rowsOf(period.db, request);
  if (rows.length === 0) return;
  await period.state.ensureThreadLoaded(request.conversationId);
  void period.heal.recordHealStat("givenUp", rows.length);
  for (const row of rows) await rewritePlaceholder(period, row, t("chats.unavailableMessage"));
}

/** Completes with false when nothing is kept of the message any more. */
export async function requestPlaceholderAgain(
  period: Period,
  conversationId: string,
  serverId: string,
): Promise<boolean> {
  const { db, heal } = period;
  const row = await db.getUndecryptableById(serverId);
  if (row?.conversationId !== conversationId) return false;
  const { senderId, senderKey, sessionId } = row;
  const id = sessionId
    ? groupHealId(conversationId, senderKey, sessionId)
    : directHealId(conversationId, senderId);
  const request = await db.getHealRequest(id);
  // The placeholder is rewritten before asking, because the answer may fill the row while the request is still
  // going out to other devices.
  await rewritePlaceholder(period, row, t("chats.undecryptableMessage"));
  await (request ? heal.requestAgain(id) : noteMissing(period, row));
  return true;
}

async function remember(
  period: Period,
  { id, conversationId, senderId }: TransportEnvelope,
  kept: Pick<UndecryptableRow, "senderKey" | "sessionId" | "payload" | "sentAt">,
  failure: string,
): Promise<boolean> {
  const row = { serverId: id, conversationId, senderId, ...kept };
  try {
    await period.db.insertUndecryptable(row);
    await noteMissing(period, row);
    return true;
  } catch (error) {
    console.warn(`[chat] ${failure}:`, error);
    return false;
  }
}

function noteMissing({ heal }: Period, row: UndecryptableRow): Promise<void> {
  const { conversationId, senderId, senderKey, sessionId, payload } = row;
  if (!sessionId) return heal.noteMissingDirect({ conversationId, senderId });
  const fromIndex = megolmMessageIndex(readPayload(payload).body) ?? 0;
  return heal.noteMissingGroupKey({ conversationId, ownerId: senderId, senderKey, sessionId, fromIndex });
}

/** The payload is read leniently, since it may be the very reason why the message could not be decrypted. */
function readPayload(text: string): { senderKey: string; sessionId: string; body: string } {
  const payload = parseJson(text);
  const { senderKey, sessionId, body } = isRecord(payload) ? payload : {};
  return {
    senderKey: optional(senderKey, isReference) ?? "",
    sessionId: optional(sessionId, isReference) ?? "",
    body: optional(body, isString) ?? "",
  };
}

function rowsOf(db: ChatDb, { kind, conversationId, ownerId, senderKey, sessionId }: HealRequest) {
  return kind === "direct"
    ? db.getUndecryptableDirect(conversationId, ownerId)
    : db.getUndecryptable(conversationId, senderKey ?? "", sessionId ?? "");
}

/**
 * A message that has been decrypted meanwhile is never overwritten, though its kept ciphertext may still be
 * there.
 */
async function rewritePlaceholder(
  { db, writer }: Period,
  { conversationId, serverId }: UndecryptableRow,
  body: string,
): Promise<void> {
  const message = await quietly(db.getMessageByServerId(serverId));
  if (!message || !isUndecryptablePlaceholder(message)) return;
  await quietly(writer.applyRetroDecrypt({ conversationId, serverId, msgId: serverId, kind: "text", body }));
}
