/*
 * Joins the sink that the chat store offers with the protocol's own signals, and passes each
 * signal to the store that keeps it. Stores are looked up at every call, so nothing is held here
 * between signals.
 */
import { chatStoreSink, useChatStore } from "../../chatdata/chatData";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import type { ChatSink } from "../../chatdata/writer/sink";
import { useTypingStore } from "../typing/typingStore";
import type { ProtocolSink } from "./deps";
import { usePlaceholderGraceStore } from "./heal/placeholderGraceStore";

/** The chat store's sink, and the protocol's own signals beside it. */
export const chatSink: ChatSink & ProtocolSink = {
  ...chatStoreSink,
  pendingIncoming: (counts) => useChatStore.getState().setPendingIncoming(counts),
  e2eeState: (state) => useChatStore.getState().setE2eeState(state),
  storageAdvice: (advice) => useChatStore.getState().setStorageAdvice(advice),
  typingClearFrom: (conversationId, userId) => useTypingStore.getState().clearFrom(conversationId, userId),
  usersSeen: (users) => useUserDirectoryStore.getState().rememberUsers(users),
  conversationsListed: () => useChatStore.getState().noteListed(),
  placeholder(signal) {
    const grace = usePlaceholderGraceStore.getState();
    // A hold or release concerns one message, named by conversation and server id. The remaining
    // kind, "clear", carries no ids and applies to the store as a whole.
    if (signal.op === "hold") grace.hold(signal.conversationId, signal.serverId, signal.latest);
    else if (signal.op === "release") grace.release(signal.conversationId, signal.serverId);
    else grace.clear();
  },
};
