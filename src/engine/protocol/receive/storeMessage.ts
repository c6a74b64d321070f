/*
 * Turns an opened envelope into a row, and one that could not be opened into a placeholder, and
 * tells the caller what to report. Both ways build their input with inputOf and pass it to append,
 * where the source decides: from the socket a row waits in the batch, from a push it is written at
 * once. Whatever healing needs is stored before the placeholder is appended. An unreadable service
 * envelope gets no row, but is kept for healing and acknowledged.
 */
import { type IncomingMessage, incomingMessageOf } from "../../../chatdata/writer/inputs";
import type { CommittedIncoming } from "../../../chatdata/writer/sink";
import type { MessageEnvelope } from "../../../content/envelope/envelope";
import { withoutAbsent } from "../../../content/envelope/members";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { quietly } from "../../../foundation/async/quietly";
import { t } from "../../../foundation/i18n/translate";
import type { TransportEnvelope } from "../../../wire/hub";
import { rememberUndecryptable, rememberUndecryptableDirect } from "../heal/placeholders";
import { type Period, serverTimeOf } from "../period";
import { ackAfterIngested } from "./acknowledge";
import { afterCommit, commitDeferredAppends, deferAppend } from "./batch";
import { isMessageEnvelope, type RowContent } from "./envelopeContent";
import { waitsForEarlier } from "./heldBack";
import type { Arrival } from "./inbox";
import { COMMAND, type IncomingResult, messageNoticeOf, SKIPPED } from "./incomingResult";
import type { ReadableEnvelope } from "./openEnvelope";
import { noticeRow, readContent } from "./readContent";

type Content = RowContent & Pick<IncomingMessage, "franking" | "unparsedPayload">;

const UNDECRYPTABLE: IncomingResult = { kind: "undecryptable" };

export async function storeMessage(
  period: Period,
  arrival: Arrival,
  opened: ReadableEnvelope,
): Promise<IncomingResult> {
  const { state, hooks } = period;
  const { envelope } = arrival;
  const { id, conversationId } = envelope;
  const { inner, plaintext, franking } = opened;
  let content: Content;
  try {
    content = readContent(envelope, inner, plaintext);
    // readContent has already turned a foreign conversation or kind into a notice without
    // throwing, so the condition is needed again to keep such an envelope from the hooks. A hook
    // that throws here ends in the placeholder below.
    if (inner?.conversationId === conversationId && isMessageEnvelope(inner)) announceStart(period, inner);
  } catch (error) {
    console.warn(`[chat] не удалось расшифровать ${id}:`, error);
    return storeUndecryptable(period, arrival);
  }
  const input = inputOf(period, envelope, { ...content, franking });
  await state.ensureThreadLoaded(conversationId);
  const committed = await append(period, arrival, input);
  if (input.own) return SKIPPED;

  // A commit returns the whole batch, so the envelope is looked up by its id. If it is not among
  // the committed messages, there is no row and no download.
  if (input.media && committed.some(({ message }) => message.serverId === id)) {
    hooks.incomingMedia(incomingMessageOf(input));
  }
  return messageNoticeOf(input, state.conversation(conversationId), hooks.stickerEmoji);
}

/** Keeps the message's place with a row that says it is waiting, and starts asking for it. */
export async function storeUndecryptable(period: Period, arrival: Arrival): Promise<IncomingResult> {
  const { envelope, source } = arrival;
  const { id, conversationId, conversationType } = envelope;
  if (envelope.service) return consumeUndecryptableService(period, arrival);
  // Room keys come only by the socket, where this envelope will come again behind its key.
  if (source === "push" && conversationType === "group") {
    console.log(`[chat] групповой конверт ${id} без room key — оставлен очереди хаба`);
    return UNDECRYPTABLE;
  }

  const input = inputOf(period, envelope, noticeRow(id, t("chats.undecryptableMessage")));
  // False means that there must be no placeholder, so this has to be settled before a row is
  // prepared.
  if (!(await keepForHealing(period, envelope))) return SKIPPED;
  await period.state.ensureThreadLoaded(conversationId);
  // Equal times count as latest, and so does a conversation without a last message: with
  // lastMessageAt at 500, a sentAt of 500 is latest and 499 is not.
  const latest = input.sentAt >= (period.state.conversation(conversationId)?.lastMessageAt ?? 0);
  period.sink.placeholder({ op: "hold", conversationId, serverId: id, latest });
  await append(period, arrival, input);

  void period.heal.recordHealStat("occurred");
  return UNDECRYPTABLE;
}

/** Comes before the ACK, after which the server has no copy. Completes with false when there must be none. */
async function keepForHealing(period: Period, envelope: TransportEnvelope): Promise<boolean> {
  const { envelopeKind, conversationType } = envelope;
  const sentAt = serverTimeOf(period, envelope);
  if (envelopeKind === "megolm_message") return rememberUndecryptable(period, envelope, sentAt);
  // Only what was sent in a direct conversation can be sent again.
  if (conversationType === "group") return true;
  return rememberUndecryptableDirect(period, envelope, sentAt);
}

/** An edit or a reaction that cannot be read is not worth a row, but is asked for like a message. */
async function consumeUndecryptableService(period: Period, arrival: Arrival) {
  const { envelope, source } = arrival;
  if (source === "push" && envelope.conversationType === "group") return COMMAND;
  // The batch may hold messages that this envelope follows. Writing them first lets the next line
  // see whether one failed; if so, it returns without an acknowledgement.
  await commitDeferredAppends(period);
  if (waitsForEarlier(period, envelope)) return COMMAND;
  if (source === "socket") void period.heal.recordHealStat("hiddenService");
  if (!(await keepForHealing(period, envelope))) return COMMAND;
  // Runs after the new one has been stored, so that it is counted too. Otherwise a sender could
  // fill the storage with what nobody sees.
  await quietly(period.db.dropSurplusUndecryptable(envelope.conversationId, envelope.senderId));
  await ackAfterIngested(period, envelope);
  return COMMAND;
}

function announceStart({ hooks }: Period, inner: MessageEnvelope): void {
  if (inner.kind === "group_call") hooks.groupCallChanged(inner.conversationId);
  if (inner.kind !== "live_location") return;
  bestEffort(
    hooks.liveLocation.acceptStartKey(inner.conversationId, inner.sessionId, inner.key),
    "[live] ключ из старт-конверта не принят:",
  );
}

function inputOf(period: Period, envelope: TransportEnvelope, content: Content): IncomingMessage {
  // Without media, mediaState is undefined and withoutAbsent leaves the member out. With media it
  // starts as "missing" until the file is there.
  return withoutAbsent<IncomingMessage>({
    ...content,
    serverId: envelope.id,
    conversationId: envelope.conversationId,
    conversationType: envelope.conversationType === "group" ? "group" : "direct",
    senderId: envelope.senderId,
    own: envelope.senderId === period.state.myUserId(),
    sentAt: serverTimeOf(period, envelope),
    mediaState: content.media && "missing",
  });
}

/** Completes with what has been committed by now. */
async function append(
  period: Period,
  arrival: Arrival,
  input: IncomingMessage,
): Promise<readonly CommittedIncoming[]> {
  const { envelope, source } = arrival;
  if (source === "socket") {
    // A text returns an empty list, since nothing of it is committed yet. Media forces the waiting
    // batch out, itself included.
    deferAppend(period, arrival, input);
    // The download that follows needs its row.
    return input.media ? commitDeferredAppends(period) : [];
  }
  // The envelope's id goes into the same call as its row. If the call throws, afterCommit is not
  // reached.
  const committed = await period.writer.appendIncoming([input], { ingested: [envelope.id] });
  afterCommit(period, [arrival], committed);
  return committed;
}
