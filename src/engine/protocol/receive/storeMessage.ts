import { type IncomingMessage, incomingMessageOf } from "../../../chatdata/writer/inputs";
import type { CommittedIncoming } from "../../../chatdata/writer/sink";
import type { MessageEnvelope } from "../../../content/envelope/envelope";
import { withoutAbsent } from "../../../content/envelope/members";
import { t } from "../../../foundation/i18n/translate";
import type { TransportEnvelope } from "../../../wire/hub";
import { type Arrival, type ProtocolContext, serverTimeOf, sessionOver } from "../context";
import { rememberUndecryptable, rememberUndecryptableDirect } from "../heal/placeholders";
import { ackAfterIngested } from "./acknowledge";
import { afterCommit, commitDeferredAppends, deferAppend } from "./batch";
import { isMessageEnvelope, type RowContent, rowContentOf } from "./envelopeContent";
import { waitsForEarlier } from "./heldBack";
import { COMMAND, type IncomingResult, messageNoticeOf, SKIPPED } from "./incomingResult";
import type { ReadableEnvelope } from "./openEnvelope";

type Content = RowContent & Pick<IncomingMessage, "franking" | "unparsedPayload">;

const UNDECRYPTABLE: IncomingResult = { kind: "undecryptable" };

export async function storeMessage(
  context: ProtocolContext,
  arrival: Arrival,
  opened: ReadableEnvelope,
): Promise<IncomingResult> {
  const { state, hooks } = context;
  const { envelope } = arrival;
  const { id, conversationId } = envelope;
  let content: Content;
  try {
    content = readContent(context, envelope, opened);
  } catch (error) {
    console.warn(`[chat] не удалось расшифровать ${id}:`, error);
    return storeUndecryptable(context, arrival);
  }
  const input = inputOf(context, envelope, { ...content, franking: opened.franking });
  if (!(await loadThread(context, arrival))) return SKIPPED;
  const committed = await append(context, arrival, input);
  if (!committed || input.own) return SKIPPED;

  if (input.media && committed.some(({ message }) => message.serverId === id)) {
    hooks.incomingMedia(incomingMessageOf(input));
  }
  return messageNoticeOf(input, state.conversation(conversationId), hooks.stickerEmoji);
}

/** Keeps the message's place with a row that says it is waiting, and starts asking for it. */
export async function storeUndecryptable(
  context: ProtocolContext,
  arrival: Arrival,
): Promise<IncomingResult> {
  const { envelope, source } = arrival;
  const { id, conversationId, conversationType } = envelope;
  if (envelope.service) return consumeUndecryptableService(context, arrival);
  // Room keys come only by the socket, where this envelope will come again behind its key.
  if (source === "push" && conversationType === "group") {
    console.log(`[chat] групповой конверт ${id} без room key — оставлен очереди хаба`);
    return UNDECRYPTABLE;
  }

  const input = inputOf(context, envelope, noticeRow(id, t("chats.undecryptableMessage")));
  if (!(await keepForHealing(context, arrival))) return SKIPPED;
  if (!(await loadThread(context, arrival))) return SKIPPED;
  const latest = input.sentAt >= (context.state.conversation(conversationId)?.lastMessageAt ?? 0);
  context.sink.placeholder({ op: "hold", conversationId, serverId: id, latest });
  if (!(await append(context, arrival, input))) return SKIPPED;

  void context.heal.recordHealStat("occurred");
  return UNDECRYPTABLE;
}

/** Comes before the ACK, after which the server has no copy. Completes with false when there must be none. */
async function keepForHealing(context: ProtocolContext, arrival: Arrival): Promise<boolean> {
  const { envelopeKind, conversationType, service } = arrival.envelope;
  const sentAt = serverTimeOf(context, arrival.envelope);
  if (envelopeKind === "megolm_message") return rememberUndecryptable(context, arrival, sentAt);
  // Only a row of a direct conversation can be sent again.
  if (service || conversationType === "group") return true;
  return rememberUndecryptableDirect(context, arrival, sentAt);
}

/** An edit or a reaction that cannot be read is not worth a row; in a group its key may still come. */
async function consumeUndecryptableService(context: ProtocolContext, arrival: Arrival) {
  const { envelope, source } = arrival;
  if (source === "push" && envelope.conversationType === "group") return COMMAND;
  await commitDeferredAppends(context);
  if (waitsForEarlier(context, envelope)) return COMMAND;
  if (source === "socket") void context.heal.recordHealStat("hiddenService");
  if (await keepForHealing(context, arrival)) await ackAfterIngested(context, arrival);
  return COMMAND;
}

function readContent(
  context: ProtocolContext,
  { id, conversationId, envelopeKind }: TransportEnvelope,
  { inner, plaintext }: ReadableEnvelope,
): Content {
  if (!inner) return { ...noticeRow(id, t("chats.unsupportedMessage")), unparsedPayload: plaintext };
  if (inner.conversationId !== conversationId) {
    console.warn(`[chat] conversationId конверта ≠ транспортному у ${id} — возможна подмена`);
    return noticeRow(isMessageEnvelope(inner) ? inner.clientMsgId : id, t("chats.crossChatMessage"));
  }
  if (!isMessageEnvelope(inner)) {
    console.warn(`[chat] ${inner.kind} внутри ${envelopeKind} у ${id} — игнорирую`);
    return noticeRow(id, t("chats.unrenderableMessage"));
  }
  announceStart(context, inner);
  return rowContentOf(inner);
}

function announceStart({ hooks }: ProtocolContext, inner: MessageEnvelope): void {
  if (inner.kind === "group_call") hooks.groupCallChanged(inner.conversationId);
  if (inner.kind !== "live_location") return;
  hooks.liveLocation
    .acceptStartKey(inner.conversationId, inner.sessionId, inner.key)
    .catch((error) => console.warn("[live] ключ из старт-конверта не принят:", error));
}

function noticeRow(msgId: string, body: string): RowContent {
  return { msgId, kind: "text", body };
}

function inputOf(context: ProtocolContext, envelope: TransportEnvelope, content: Content): IncomingMessage {
  return withoutAbsent<IncomingMessage>({
    ...content,
    serverId: envelope.id,
    conversationId: envelope.conversationId,
    conversationType: envelope.conversationType === "group" ? "group" : "direct",
    senderId: envelope.senderId,
    own: envelope.senderId === context.state.myUserId(),
    sentAt: serverTimeOf(context, envelope),
    mediaState: content.media && "missing",
  });
}

/** Completes with false when the epoch has ended meanwhile. */
async function loadThread(context: ProtocolContext, { envelope, epoch }: Arrival): Promise<boolean> {
  await context.state.ensureThreadLoaded(envelope.conversationId);
  if (epoch === context.epoch) return true;
  console.warn(`[chat] конверт ${envelope.id} прошлой сессии — без записи и ACK`);
  return false;
}

/** Completes with what has been committed by now, and with nothing when the epoch ended during a push's write. */
async function append(
  context: ProtocolContext,
  arrival: Arrival,
  input: IncomingMessage,
): Promise<readonly CommittedIncoming[] | undefined> {
  const { envelope, source, epoch } = arrival;
  if (source === "socket") {
    deferAppend(context, arrival, input);
    // The download that follows needs its row.
    return input.media ? commitDeferredAppends(context) : [];
  }
  const committed = await context.writer.appendIncoming([input], { ingested: [envelope.id] });
  if (sessionOver(context, epoch, `конверт ${envelope.id}`)) return undefined;
  afterCommit(context, [{ ...arrival, input }], committed);
  return committed;
}
