// What is sent to a new contact is stored at once, under the id of the draft, and shown there. It goes out when the
// server has made the chat, which is asked for until it answers, after a restart too.

import { useChatStore } from "../../chatdata/chatData";
import { draftPeerOf } from "../../chatdata/conversations/draftConversation";
import { chatDbLazy } from "../../chatdata/db/handle";
import { type ChatMessage, isOnItsWay } from "../../chatdata/model/message";
import { flushQueuedMessages, markStatus } from "../../engine/chatEngine";
import { untilDone } from "../../foundation/async/retries";
import { type Stop, stopAll } from "../../foundation/async/stop";
import { isRefusal } from "../../foundation/errors/errorBody";
import { onReturn } from "../../foundation/onReturn";
import { moveMediaToChats } from "../../media/queue/mediaQueue";
import { create } from "../../platform/store";
import { askBeforeLeaving } from "../../platform/unsavedWork";
import { currentStay } from "../../session/account/stay";
import { existingChatWith, resolveDirectConversation } from "./directChats";

/**
 * How many first messages are just being sent. They are still "queued" when their chat comes, though nothing may keep
 * them from the other person.
 */
export const useLeavingFirstMessages = create<number>()(() => 0);

let stopAsking: Stop = () => {};

/** Also asks at every return: a retry that the storage has noted only later has nobody else to ask for its chat. */
export function startFirstMessages(): Stop {
  sendFirstMessages();
  return stopAll([onReturn(sendFirstMessages), () => stopAsking()]);
}

/** For after a message was stored in a draft. */
export function sendFirstMessages(): void {
  stopAsking();
  stopAsking = untilDone(openDrafts, "[chat] чат для первых сообщений не создан:");
}

export async function retryFirstMessage({ msgId, kind }: ChatMessage): Promise<void> {
  await markStatus(msgId, kind === "media" ? "sending" : "queued");
  sendFirstMessages();
}

async function openDrafts(): Promise<void> {
  await useChatStore.getState().hydrate();
  const stored = await currentStay().within(chatDbLazy.getFirstMessages());
  // The chat list shows the chats to come by what the store holds.
  for (const id of draftsOf(stored)) void useChatStore.getState().hydrateConversation(id);
  const waiting = stored.filter(isOnItsWay);
  countLeaving(waiting.length);
  const sending = sendWaiting(waiting).finally(() => countLeaving(-waiting.length));
  await (waiting.length > 0 ? askBeforeLeaving(sending) : sending);
}

const countLeaving = (change: number) => useLeavingFirstMessages.setState((count) => count + change, true);

async function sendWaiting(waiting: readonly ChatMessage[]): Promise<void> {
  const openings = await Promise.allSettled(
    [...draftsOf(waiting)].map((id) =>
      openDraft(
        id,
        waiting.filter(({ conversationId }) => conversationId === id),
      ),
    ),
  );
  // Also for a chat that the other person has begun meanwhile, and which has taken its messages over.
  await moveMediaToChats(chatOfDraft);
  await flushQueuedMessages();
  for (const opening of openings) if (opening.status === "rejected") throw opening.reason;
}

const draftsOf = (messages: readonly ChatMessage[]) =>
  new Set(messages.map(({ conversationId }) => conversationId));

function chatOfDraft(conversationId: string): string | null {
  const peerUserId = draftPeerOf(conversationId);
  return peerUserId && existingChatWith(peerUserId);
}

async function openDraft(draftId: string, messages: readonly ChatMessage[]): Promise<void> {
  const peerUserId = draftPeerOf(draftId) ?? "";
  try {
    const conversationId = await resolveDirectConversation(peerUserId);
    // The chat may have been there before the last of these messages was stored.
    await useChatStore.getState().ensureDirectConversation(conversationId, peerUserId);
  } catch (error) {
    if (!isRefusal(error)) throw error;
    console.warn("[chat] сервер не создал чат:", error);
    for (const { msgId } of messages) await markStatus(msgId, "failed");
  }
}
