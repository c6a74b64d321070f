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
  mediaFailures: number;
  /** Of all other messages. Those that were written show by themselves that they were not sent. */
  unwritten: number;
}

/**
 * Writes the copies one after another, oldest first. Each chat sends its own in that order, and without a connection
 * all of them wait for it together. One that fails is skipped, and the others go on.
 */
export async function forwardMessages(
  targets: readonly ForwardTarget[],
  messages: readonly ChatMessage[],
  hideAuthor: boolean,
  onProgress?: (done: number, total: number) => void,
): Promise<ForwardFailures> {
  const ordered = messages.toSorted(compareMessages);
  const stay = currentStay();
  const outcomes: Promise<void>[] = [];
  let done = 0;
  const failures = { mediaFailures: 0, unwritten: 0 };

  async function noteOutcome(
    message: ChatMessage,
    { conversationId }: ForwardTarget,
    written: Promise<unknown>,
    sent: Promise<void>,
  ) {
    try {
      await sent;
    } catch (error) {
      console.warn(`[chat] пересылка ${message.msgId} в ${conversationId} не удалась:`, error);
      // Whoever signs in next is not told of it.
      if (stay.isOver) return;
      if (message.kind === "media") failures.mediaFailures++;
      else await written.catch(() => failures.unwritten++);
    }
    done++;
    onProgress?.(done, targets.length * ordered.length);
  }

  for (const target of targets) {
    await useChatStore.getState().hydrateConversation(target.conversationId);
    for (const message of ordered) {
      // The run outlives its screen, and whoever signs in next must not send the rest.
      if (stay.isOver) return failures;
      const origin = buildForwardRef(message, publicName(message.senderId), hideAuthor);
      const written = writeCopy(stay, target, message, origin);
      const sent = written.then(({ msgId, envelope }) =>
        sendPreparedEnvelope(target.conversationId, target.peerUserId ?? undefined, msgId, envelope),
      );
      outcomes.push(noteOutcome(message, target, written, sent));
      await Promise.allSettled([written]);
    }
  }
  await Promise.all(outcomes);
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
