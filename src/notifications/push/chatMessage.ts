import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { type IncomingNotice, ingestFromPush } from "../../engine/chatEngine";
import { quietly } from "../../foundation/async/quietly";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { t } from "../../foundation/i18n/translate";
import { now } from "../../platform/clock";
import { serverClock } from "../../session/serverClock";
import type { EnvelopeKind, TransportEnvelope } from "../../wire/hub";
import { APP_NAME, type ChatNotificationCopy, chatNotificationCopy } from "../chatCopy";
import {
  type ChatNotificationOptions,
  displayChatNotification,
  redrawMediaNotificationWithPicture,
} from "../chatNotification";
import { toFileUri, waitForMediaPreviewPath } from "../mediaPreviewPath";
import { notificationAvatarUrl } from "../notificationAvatar";
import { isMessageGone } from "../withdrawStale";
import { takeBroughtByHub } from "./broughtByHub";
import { type PushPayload, positiveNumber } from "./payload";

export type ChatMessagePush = PushPayload & { messageId: string };

/** The first alert waits this long for the picture. A later one is drawn in without a sound. */
const FIRST_PICTURE_WAIT_MS = 4000;
/** Media that follow each other within this time, such as an album's, sound once. */
const ALBUM_MS = 10_000;
/** What was written longer ago is no reason to sound for each message: a computer that wakes gets many at once. */
const FRESH_MS = 60_000;
/** A smaller time is in seconds: as milliseconds it would lie in 1973. */
const SMALLEST_TIME_MS = 100_000_000_000;

/** Messages are numbered as they are announced. */
let lastTurn = 0;
/** The number of the newest message that each conversation has shown. */
const shownTurns = new Map<string, number>();
/** When the newest photo, voice message or file that each conversation has shown came. */
const mediaCameAt = new Map<string, number>();

/** False when a newer message of the conversation has been shown, which an older one must not cover. */
function claimNotification(conversationId: string, turn: number): boolean {
  if (turn < (shownTurns.get(conversationId) ?? 0)) return false;
  shownTurns.set(conversationId, turn);
  return true;
}

function isFurtherMedia(conversationId: string, cameAt: number): boolean {
  const before = mediaCameAt.get(conversationId) ?? 0;
  mediaCameAt.set(conversationId, cameAt);
  return cameAt - before < ALBUM_MS;
}

export function pushCreatedAtToIso(value: string | undefined): string {
  const time = positiveNumber(value) ?? Number.NaN;
  const date = new Date(time < SMALLEST_TIME_MS ? time * 1000 : time);
  return (Number.isNaN(date.getTime()) ? new Date(now()) : date).toISOString();
}

function envelopeOf(push: ChatMessagePush): TransportEnvelope | undefined {
  const { conversationId, encryptedPayload, senderId = "", senderDeviceId = "", envelopeKind = "" } = push;
  if (!conversationId || !encryptedPayload) return undefined;
  return {
    id: push.messageId,
    conversationId,
    conversationType: push.conversationType === "group" ? "group" : "direct",
    senderId,
    senderDeviceId,
    // The engine checks the kind, as it does for an envelope from the hub.
    envelopeKind: envelopeKind as EnvelopeKind,
    encryptedPayload,
    frankingCommitment: push.frankingCommitment,
    frankingTag: push.frankingTag,
    createdAt: pushCreatedAtToIso(push.createdAt),
    ...(push.service === "1" && { service: true }),
  };
}

/** Lets the engine decrypt and store the message as if the hub had brought it, and tells the user of it. */
export async function handleChatMessagePush(push: ChatMessagePush): Promise<void> {
  const { messageId, conversationId = "", senderId = "", senderName = "" } = push;
  const avatarId = push.senderAvatarId || undefined;
  const isSilent = push.silent === "1";
  if (senderId) useUserDirectoryStore.getState().remember(senderId, avatarId);
  const avatar = notificationAvatarUrl(senderId, avatarId);
  const onlyAlertOnce = serverClock.now() - Date.parse(pushCreatedAtToIso(push.createdAt)) > FRESH_MS;

  async function showPlaceholder(): Promise<void> {
    const options = { chatTitle: senderName, largeIcon: await avatar, onlyAlertOnce };
    await displayChatNotification(conversationId, senderName || APP_NAME, t("chats.pushBody"), options);
  }

  const envelope = envelopeOf(push);
  if (!envelope) {
    diagLog("push", `chat_message msgId=${messageId} без шифртекста — показываю заглушку`);
    return isSilent ? undefined : showPlaceholder();
  }

  const ingested = await ingestFromPush(envelope);
  const result = (ingested.kind === "duplicate" && takeBroughtByHub(messageId)) || ingested;
  const outcome = `исход=${result.kind} kind=${envelope.envelopeKind}${isSilent ? " (без звука)" : ""}`;
  diagLog("push", `chat_message msgId=${messageId} ${outcome}`);
  if (isSilent) return;
  if (result.kind === "undecryptable") return showPlaceholder();
  if ("conversationId" in result)
    await announce(
      result,
      { messageId, onlyAlertOnce },
      { name: senderName, id: senderId, icon: await avatar },
    );
}

/** The message may have been deleted since it came. When the storage cannot tell, it is announced. */
const isGone = async ({ messageId }: ChatNotificationOptions): Promise<boolean> =>
  messageId !== undefined && (await quietly(isMessageGone(messageId))) === true;

async function announce(
  notice: IncomingNotice,
  { messageId, onlyAlertOnce }: ChatNotificationOptions,
  sender: { name: string; id: string; icon?: string },
): Promise<void> {
  const copy = chatNotificationCopy(notice, sender.name);
  const isGroup = notice.conversationType === "group";
  const options: ChatNotificationOptions = {
    chatTitle: isGroup ? notice.chatTitle : sender.name,
    // A reaction quotes another message than the one that brought it.
    messageId: notice.kind === "reaction" ? undefined : messageId,
    largeIcon: sender.icon,
    onlyAlertOnce,
    sender: isGroup && sender.name ? { ...sender, text: copy.text } : undefined,
  };
  if (notice.kind === "media") return announceMedia(notice, copy, options);
  const turn = ++lastTurn;
  if ((await isGone(options)) || !claimNotification(notice.conversationId, turn)) return;
  await displayChatNotification(notice.conversationId, copy.title, copy.body, options);
}

async function announceMedia(
  { conversationId, senderId, msgId }: Extract<IncomingNotice, { kind: "media" }>,
  { title, body }: ChatNotificationCopy,
  given: ChatNotificationOptions,
): Promise<void> {
  const turn = ++lastTurn;
  const cameAt = now();
  const path = await waitForMediaPreviewPath(conversationId, senderId, msgId, FIRST_PICTURE_WAIT_MS);
  if ((await isGone(given)) || !claimNotification(conversationId, turn)) return;
  const options = { ...given, onlyAlertOnce: isFurtherMedia(conversationId, cameAt) || given.onlyAlertOnce };
  if (path) {
    await displayChatNotification(conversationId, title, body, { ...options, picture: toFileUri(path) });
    return diagLog("push", `BigPicture показан сразу msgId=${msgId}`);
  }
  // Both start in one turn, so that the redraw counts every later notification as somebody else's.
  await Promise.all([
    displayChatNotification(conversationId, title, body, options),
    redrawMediaNotificationWithPicture(conversationId, senderId, msgId, title, body, options),
  ]);
}
