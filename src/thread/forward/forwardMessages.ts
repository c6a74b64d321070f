import { chatWriter, useChatStore } from "../../chatdata/chatData";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import {
  ATTACHMENT_OF,
  type ChatMessage,
  type LocalMedia,
  type MessageContent,
} from "../../chatdata/model/message";
import { compareMessages } from "../../chatdata/store/messageOrder";
import type { ForwardRef } from "../../content/envelope/payloads";
import { encodeRow, sendPreparedEnvelope } from "../../engine/chatEngine";
import { quietly } from "../../foundation/async/quietly";
import { isRefusal } from "../../foundation/errors/errorBody";
import { uuid } from "../../platform/random";
import { useAuthStore } from "../../session/account/authStore";
import { myUserId } from "../../session/account/myUserId";
import { currentStay, type Stay } from "../../session/account/stay";
import { serverClock } from "../../session/serverClock";
import { copyMedia } from "./copyMedia";
import { buildForwardRef } from "./forwardRef";

export interface ForwardTarget {
  conversationId: string;
  /** Null for a group. */
  peerUserId: string | null;
}

export interface ForwardFailures {
  /** Of media that the server no longer gives out. */
  mediaFailures: number;
  /** Of all other messages. Those that were written show by themselves that they were not sent. */
  unwritten: number;
}

/**
 * Writes the copies one after another, oldest first, and completes when the last is written: their rows show what
 * becomes of them. One that fails is skipped, and the others go on.
 */
export async function forwardMessages(
  targets: readonly ForwardTarget[],
  messages: readonly ChatMessage[],
  hideAuthor: boolean,
  onProgress?: (done: number, total: number) => void,
): Promise<ForwardFailures> {
  const ordered = messages.toSorted(compareMessages);
  const stay = currentStay();
  let done = 0;
  const failures = { mediaFailures: 0, unwritten: 0 };

  for (const target of targets) {
    const { conversationId, peerUserId } = target;
    await useChatStore.getState().hydrateConversation(conversationId);
    for (const message of ordered) {
      const origin = buildForwardRef(message, publicName(message.senderId), hideAuthor);
      try {
        const { msgId, envelope } = await writeCopy(stay, target, message, origin);
        void quietly(sendPreparedEnvelope(conversationId, peerUserId ?? undefined, msgId, envelope));
      } catch (error) {
        console.warn(`[chat] пересылка ${message.msgId} в ${conversationId} не удалась:`, error);
        failures[message.kind === "media" && isRefusal(error) ? "mediaFailures" : "unwritten"]++;
      }
      onProgress?.(++done, targets.length * ordered.length);
      // The run outlives its screen. Whoever signs in next must neither send the rest nor hear of it.
      if (stay.isOver) return { mediaFailures: 0, unwritten: 0 };
    }
  }
  return failures;
}

/** What the user calls somebody in the phone book or among the contacts is nobody else's business. */
function publicName(userId: string): string | undefined {
  const person =
    userId === myUserId() ? useAuthStore.getState().user : useUserDirectoryStore.getState().byId[userId];
  return person?.displayName ?? undefined;
}

async function writeCopy(
  stay: Stay,
  { conversationId }: ForwardTarget,
  message: ChatMessage,
  origin: ForwardRef,
) {
  const msgId = uuid();
  const content = await stay.within(copyOf(message, conversationId, msgId));
  const copy = { ...content, conversationId, msgId, forwardedFrom: origin };
  const envelope = encodeRow(copy);
  if (!envelope) throw new Error(`A ${message.kind} cannot be forwarded.`);
  await stay.within(chatWriter.appendOutgoing({ ...copy, senderId: myUserId(), sentAt: serverClock.now() }));
  return { msgId, envelope };
}

/** Neither what the message answered nor its album travels with it. */
async function copyOf(message: ChatMessage, to: string, msgId: string): Promise<MessageContent & LocalMedia> {
  const { kind, body, entities, media } = message;
  if (media) return { kind, body, entities, ...(await copyMedia({ ...message, media }, to, msgId)) };
  const attachment = ATTACHMENT_OF[kind];
  return { kind, body, entities, ...(attachment && { [attachment]: message[attachment] }) };
}
