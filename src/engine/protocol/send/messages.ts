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
import { uuid } from "../../../platform/random";
import {
  chatNotRunning,
  type ProtocolContext,
  type Route,
  requireHub,
  routeTo,
  type TextSeriesItem,
} from "../context";
import { beforeFirstRow } from "./nothingAppended";
import { deliver, failAll, sendSeries } from "./outcome";
import { requireChat } from "./sendEnvelope";

type SeriesFields = Pick<MessageContent, "groupId" | "replyTo" | "forwardedFrom">;

/** A text that is too long for one message goes as a series, whose parts share a group id. */
export async function sendTextMessage(
  context: ProtocolContext,
  conversationId: string,
  peerUserId: string | undefined,
  text: RichTextValue,
  replyTo?: ReplyRef,
): Promise<void> {
  const route = routeTo(context, conversationId, peerUserId);
  const parts = await beforeFirstRow(async () => {
    requireHub(context, route.epoch);
    const split = splitForSend(text);
    await openThread(context, route);
    return split;
  });
  const groupId = parts.length > 1 ? uuid() : undefined;
  await sendSeries(context, route, await appendTextSeries(context, route, parts, { groupId, replyTo }));
}

export function sendContactMessage(
  context: ProtocolContext,
  conversationId: string,
  peerUserId: string | undefined,
  { displayName, phones, userId, userName }: ContactCard,
): Promise<void> {
  const contact = withoutAbsent({ displayName, phones, userId, userName });
  return sendOne(
    context,
    routeTo(context, conversationId, peerUserId),
    { kind: "contact", contact },
    (msgId) => encodeContactEnvelope(conversationId, msgId, contact),
  );
}

export function sendStickerMessage(
  context: ProtocolContext,
  conversationId: string,
  peerUserId: string | undefined,
  sticker: StickerRef,
  replyTo?: ReplyRef,
): Promise<void> {
  const route = routeTo(context, conversationId, peerUserId);
  return sendOne(context, route, { kind: "sticker", sticker, replyTo }, (msgId) =>
    encodeStickerEnvelope(conversationId, msgId, sticker, replyTo),
  );
}

export function sendLocationMessage(
  context: ProtocolContext,
  conversationId: string,
  peerUserId: string | undefined,
  location: MessageLocation,
  replyTo?: ReplyRef,
): Promise<void> {
  const route = routeTo(context, conversationId, peerUserId);
  return sendOne(context, route, { kind: "location", location, replyTo }, (msgId) =>
    encodeLocationEnvelope(conversationId, msgId, location, replyTo),
  );
}

/** The key travels in the envelope only; the row keeps just the session's id. */
export function sendLiveLocationStart(
  context: ProtocolContext,
  conversationId: string,
  peerUserId: string | undefined,
  sessionId: string,
  key: string,
): Promise<void> {
  const route = routeTo(context, conversationId, peerUserId);
  return sendOne(context, route, { kind: "live_location", live: { sessionId } }, (msgId) =>
    encodeLiveLocationEnvelope(conversationId, msgId, sessionId, key),
  );
}

export function sendGroupCallStart(
  context: ProtocolContext,
  conversationId: string,
  callId: string,
): Promise<void> {
  const route = routeTo(context, conversationId);
  return sendOne(context, route, { kind: "group_call", groupCall: { callId } }, (msgId) =>
    encodeGroupCallEnvelope(conversationId, msgId, callId),
  );
}

/** Only appends. The rows stay "sending" until the media message has an outcome, and then follow it. */
export async function sendCaptionContinuation(
  context: ProtocolContext,
  conversationId: string,
  mediaMsgId: string,
  groupId: string,
  parts: readonly RichTextValue[],
): Promise<void> {
  if (parts.length === 0) return;
  const items = await appendTextSeries(context, routeTo(context, conversationId), parts, { groupId });
  context.captionFollowers.set(mediaMsgId, { conversationId, items });
}

/** Every row is stored before the first is sent, a millisecond apart so that they keep their order. */
export async function appendTextSeries(
  context: ProtocolContext,
  route: Route,
  parts: readonly RichTextValue[],
  { groupId, replyTo: firstReplyTo, forwardedFrom }: SeriesFields,
): Promise<TextSeriesItem[]> {
  const startedAt = context.now();
  const items: TextSeriesItem[] = [];
  try {
    for (const [index, { body, entities }] of parts.entries()) {
      const replyTo = index === 0 ? firstReplyTo : undefined;
      const content = { kind: "text", body, entities, replyTo, forwardedFrom, groupId } as const;
      const append = () => appendRow(context, route, content, startedAt + index);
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
    await failAll(context, route, items);
    throw error;
  }
  return items;
}

async function sendOne(
  context: ProtocolContext,
  route: Route,
  content: Omit<MessageContent, "body">,
  encode: (msgId: string) => string,
): Promise<void> {
  const msgId = await beforeFirstRow(async () => {
    await openThread(context, route);
    return appendRow(context, route, { ...content, body: "" }, context.now());
  });
  await deliver(context, route, { msgId, plaintext: encode(msgId) });
}

/** Nothing is appended while the chat is stopped. */
async function openThread(context: ProtocolContext, route: Route): Promise<void> {
  const { conversationId, epoch } = route;
  requireHub(context, epoch);
  await context.state.ensureThreadLoaded(conversationId);
  requireHub(context, epoch);
  requireChat(context, route);
}

async function appendRow(
  context: ProtocolContext,
  { conversationId, epoch }: Route,
  content: MessageContent,
  sentAt: number,
): Promise<string> {
  if (epoch !== context.epoch) throw chatNotRunning();
  const msgId = uuid();
  const senderId = context.state.myUserId();
  await context.writer.appendOutgoing(withoutAbsent({ ...content, msgId, conversationId, senderId, sentAt }));
  return msgId;
}
