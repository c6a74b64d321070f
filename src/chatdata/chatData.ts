// This folder keeps the account's history on the device: the encrypted database, the one writer that changes
// it, and the stores that screens read. The writer tells the stores of every commit, and the stores write
// through the writer. Their factories do not know each other; this file creates one of each and connects them.

import { bestEffort } from "../foundation/async/bestEffort";
import { create, type StoreApi, type UseBoundStore } from "../platform/store";
import { trackActivity } from "./connection/connectionStore";
import { chatDbHandle, chatDbLazy } from "./db/handle";
import { removeConversationMedia, removeMediaFile } from "./files/mediaDirectory";
import { chatDataPorts } from "./ports";
import { stickerEmoji } from "./previews/boundPreview";
import { createReactionsStore } from "./reactions/reactionsStore";
import { type ChatStore, type ChatUpdateWrites, createChatMemory } from "./store/chatMemory";
import { emptyChatMemoryState } from "./store/chatState";
import { type ChatWriter, createChatWriter } from "./writer/chatWriter";
import type { ChatSink } from "./writer/sink";

export const CHAT_LOAD_ACTIVITY = "chat.load";

export const chatWriter: ChatWriter = createChatWriter({
  db: chatDbHandle,
  sink: () => chatStoreSink,
  stickerEmoji,
  reactionApplied: (row, force) => useReactionsStore.getState().applyMemory(row, force),
  liveBubbleDeleted(bubble) {
    bestEffort(chatDataPorts.stopLiveOnBubbleDeleted(bubble), "[live] стоп по удалению пузыря не удался:");
  },
});

export const useReactionsStore = createReactionsStore({ reads: chatDbLazy, writer: chatWriter });

const memory = createChatMemory({
  get: () => useChatStore.getState(),
  set: (change) => useChatStore.setState(change),
  reads: chatDbLazy,
  writer: chatWriter,
  hooks: {
    track: (work) => trackActivity(CHAT_LOAD_ACTIVITY, work),
    cleared: () => useReactionsStore.getState().clear(),
    unlinkFile: (path) => void removeMediaFile(path),
    conversationMediaGone: (conversationId) => void removeConversationMedia(conversationId),
    messagesGone(conversationId, message) {
      bestEffort(
        chatDataPorts.removeLocationSnapshots(conversationId, message),
        "[map] снимки карты не удалены:",
      );
      bestEffort(
        chatDataPorts.withdrawStaleNotifications(conversationId),
        "[notif] уведомления об удалённом не сняты:",
      );
    },
    conversationForgotten(conversationId) {
      useReactionsStore.getState().forget(conversationId);
      bestEffort(chatDataPorts.stopLiveInGoneChat(conversationId), "[live] стоп по удалению чата не удался:");
    },
  },
});

export const useChatStore: UseBoundStore<StoreApi<ChatStore>> = create<ChatStore>()(() => ({
  ...emptyChatMemoryState(),
  ...memory.actions,
}));

export const chatStoreSink: ChatSink = memory.sink;

/** These writes reject when they fail, because the update log has to know of a failure to try again. */
export function chatUpdateWrites(): ChatUpdateWrites {
  return memory.updateWrites;
}
