// The writer tells the stores of every commit, and the stores write through the writer. Each is built by
// a factory that knows no instance of the other; the process's one set of them meets here.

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
    chatDataPorts
      .stopLiveOnBubbleDeleted(bubble)
      .catch((error) => console.warn("[live] стоп по удалению пузыря не удался:", error));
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
    conversationForgotten: (conversationId) => useReactionsStore.getState().forget(conversationId),
  },
});

export const useChatStore: UseBoundStore<StoreApi<ChatStore>> = create<ChatStore>()(() => ({
  ...emptyChatMemoryState(),
  ...memory.actions,
}));

export const chatStoreSink: ChatSink = memory.sink;

/** The writes of the update log, which has to hear of a failure so that it can try again. */
export function chatUpdateWrites(): ChatUpdateWrites {
  return memory.updateWrites;
}
