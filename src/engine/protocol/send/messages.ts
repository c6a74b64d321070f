import { draftPeerOf } from "../../../chatdata/conversations/draftConversation";
import type { MessageContent } from "../../../chatdata/model/message";
import {
  encodeContactEnvelope,
  encodeGroupCallEnvelope,
  encodeLiveLocationEnvelope,
  encodeLocationEnvelope,
  encodeStickerEnvelope,
  encodeTextEnvelope,
} from "../../../content/envelope/encode";
import { withoutAbsent } from "../../../content/envelope/members";
import type { ContactCard, MessageLocation, ReplyRef, StickerRef } from "../../../content/envelope/payloads";
import { type RichTextValue, splitForSend } from "../../../content/richText";
import { quietly } from "../../../foundation/async/quietly";
import { uuid } from "../../../platform/random";
import { askBeforeLeaving } from "../../../platform/unsavedWork";
import type { Period } from "../period";
import { inLine } from "./line";
import { beforeFirstRow } from "./nothingAppended";
import type { PreparedRow, Route } from "./outbox";
import { deliver, failAll, sendSeries } from "./sendRows";
import { requireChat } from "./transmit";

type SeriesFields = Pick<MessageContent, "groupId" | "replyTo" | "forwardedFrom">;

export async function sendTextMessage(...message: Parameters<typeof storeTextMessage>): Promise<void> {
  const send = await storeTextMessage(...message);
  await send();
}

/**
 * Completes once the text is stored, with the function that sends it. A text that is too long for one message becomes a
 * series, whose parts share a group id.
 */
export async function storeTextMessage(
  period: Period,
  conversationId: string,
  peerUserId: string | undefined,
  text: RichTextValue,
  replyTo?: ReplyRef,
): Promise<() => Promise<void>> {
  const route = { conversationId, peerUserId };

  async function store(): Promise<PreparedRow[]> {
    const parts = await beforeFirstRow(async () => {
      period.requireRunning();
      const split = splitForSend(text);
      await openThread(period, route);
      return split;
    });
    const groupId = parts.length > 1 ? uuid() : undefined;
    return appendTextSeries(period, route, parts, { groupId, replyTo });
  }
  const items = await whileStoring(period, route, store());
  return () => sendSeries(period, route, items);
}

export function sendContactMessage(
  period: Period,
  conversationId: string,
  peerUserId: string | undefined,
  { displayName, phones, userId, userName }: ContactCard,
): Promise<void> {
  const contact = withoutAbsent({ displayName, phones, userId, userName });
  return sendOne(period, { conversationId, peerUserId }, { kind: "contact", contact }, (msgId) =>
    encodeContactEnvelope(conversationId, msgId, contact),
  );
}

export function sendStickerMessage(
  period: Period,
  conversationId: string,
  peerUserId: string | undefined,
  sticker: StickerRef,
  replyTo?: ReplyRef,
): Promise<void> {
  const route = { conversationId, peerUserId };
  return sendOne(period, route, { kind: "sticker", sticker, replyTo }, (msgId) =>
    encodeStickerEnvelope(conversationId, msgId, sticker, replyTo),
  );
}

/** Completes once the message is stored: the picker closes then, and the thread shows what becomes of it. */
export async function sendLocationMessage(
  period: Period,
  conversationId: string,
  peerUserId: string | undefined,
  location: MessageLocation,
  replyTo?: ReplyRef,
): Promise<void> {
  const route = { conversationId, peerUserId };
  const item = await appendOne(period, route, { kind: "location", location, replyTo }, (msgId) =>
    encodeLocationEnvelope(conversationId, msgId, location, replyTo),
  );
  void quietly(deliver(period, route, item));
}

/**
 * The key travels in the envelope only; the row keeps just the session's id. The caller ends a share that nobody could
 * be told of, so its message goes as well.
 */
export async function sendLiveLocationStart(
  period: Period,
  conversationId: string,
  peerUserId: string | undefined,
  sessionId: string,
  key: string,
): Promise<void> {
  const route = { conversationId, peerUserId };
  const item = await appendOne(period, route, { kind: "live_location", live: { sessionId } }, (msgId) =>
    encodeLiveLocationEnvelope(conversationId, msgId, sessionId, key),
  );
  try {
    await deliver(period, route, item);
  } catch (error) {
    const { writer, state } = period;
    await quietly(writer.removeMessage({ conversationId, senderId: state.myUserId(), msgId: item.msgId }));
    throw error;
  }
}

export function sendGroupCallStart(period: Period, conversationId: string, callId: string): Promise<void> {
  const route = { conversationId };
  return sendOne(period, route, { kind: "group_call", groupCall: { callId } }, (msgId) =>
    encodeGroupCallEnvelope(conversationId, msgId, callId),
  );
}

/** Only appends. The rows stay "sending" until the media message has an outcome, and then follow it. */
export async function sendCaptionContinuation(
  period: Period,
  conversationId: string,
  mediaMsgId: string,
  groupId: string,
  parts: readonly RichTextValue[],
): Promise<void> {
  if (parts.length === 0) return;
  const stored = appendTextSeries(period, { conversationId }, parts, { groupId });
  // The media will wait for longer than this run may last.
  if (draftPeerOf(conversationId)) return sendSeries(period, { conversationId }, await stored);
  // The media may have its outcome before these are stored. What could not be stored has failed already.
  const items = stored.catch(() => []);
  period.outbox.captionFollowers.set(mediaMsgId, { conversationId, items });
  await stored;
}

/** Every row is stored before the first is sent, a millisecond apart so that they keep their order. */
export async function appendTextSeries(
  period: Period,
  route: Route,
  parts: readonly RichTextValue[],
  { groupId, replyTo: firstReplyTo, forwardedFrom }: SeriesFields,
): Promise<PreparedRow[]> {
  const startedAt = period.now();
  const items: PreparedRow[] = [];
  try {
    for (const [index, { body, entities }] of parts.entries()) {
      const replyTo = index === 0 ? firstReplyTo : undefined;
      const content = { kind: "text", body, entities, replyTo, forwardedFrom, groupId } as const;
      const append = () => appendRow(period, route, content, startedAt + index);
      const msgId = await (index === 0 ? beforeFirstRow(append) : append());
      const plaintext = encodeTextEnvelope(
        route.conversationId,
        content,
        msgId,
        replyTo,
        forwardedFrom,
        groupId,
      );
      items.push({ msgId, plaintext });
    }
  } catch (error) {
    // Nobody is going to send the parts that were stored.
    await failAll(period, items);
    throw error;
  }
  return items;
}

async function sendOne(...message: Parameters<typeof appendOne>): Promise<void> {
  const [period, route] = message;
  await deliver(period, route, await appendOne(...message));
}

async function appendOne(
  period: Period,
  route: Route,
  content: Omit<MessageContent, "body">,
  encode: (msgId: string) => string,
): Promise<PreparedRow> {
  const stored = beforeFirstRow(async () => {
    await openThread(period, route);
    return appendRow(period, route, { ...content, body: "" }, period.now());
  });
  const msgId = await whileStoring(period, route, stored);
  return { msgId, plaintext: encode(msgId) };
}

/** Meanwhile the page asks before it closes, and nobody removes the chat. */
function whileStoring<T>(period: Period, { conversationId }: Route, work: Promise<T>): Promise<T> {
  void inLine(period.outbox.storing, conversationId, () => quietly(work));
  return askBeforeLeaving(work);
}

/** Nothing is appended while the chat is stopped. */
async function openThread(period: Period, route: Route): Promise<void> {
  period.requireRunning();
  await period.state.ensureThreadLoaded(route.conversationId);
  requireChat(period, route);
}

async function appendRow(
  period: Period,
  { conversationId }: Route,
  content: MessageContent,
  sentAt: number,
): Promise<string> {
  const msgId = uuid();
  const senderId = period.state.myUserId();
  period.outbox.begun.add(msgId);
  await period.writer.appendOutgoing(withoutAbsent({ ...content, msgId, conversationId, senderId, sentAt }));
  return msgId;
}
