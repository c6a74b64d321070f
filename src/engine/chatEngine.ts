// This folder is the messenger without a screen: encryption, the realtime hub, sending, receiving and the
// update log. This file connects the chat protocol to the rest of the app, and is the one to import it from.

import { useChatStore } from "../chatdata/chatData";
import { bestEffort } from "../foundation/async/bestEffort";
import { AppState } from "../foundation/trackedToolkit";
import { chatApi } from "./chatApi";
import { type ChatChannel, createChatChannel } from "./hub/chatChannel";
import { appDeps } from "./protocol/appDeps";
import { createChatProtocol } from "./protocol/chatProtocol";
import { emit } from "./realtime/eventBus";
import { setSignalChannel } from "./realtime/outgoingSignals";
import { routeRealtimeEvents } from "./realtime/routeEvents";
import { resetSubscriptions, resubscribeAll } from "./realtime/subscriptions";
import { createReadReceipts } from "./receipts/readReceipts";
import { useTypingStore } from "./typing/typingStore";

export type { IncomingNotice, IncomingResult } from "./protocol/receive/incomingResult";
export { encodeRow } from "./protocol/send/encodeExisting";
export { isNothingAppended } from "./protocol/send/nothingAppended";
export {
  sendCallReaction,
  setTyping,
  unwatchCall,
  unwatchConversation,
  unwatchUser,
  watchCall,
  watchConversation,
  watchUser,
} from "./realtime/outgoingSignals";

const protocol = createChatProtocol(appDeps);

const readReceipts = createReadReceipts({
  readHistory: (conversationId, maxDate) => chatApi.readHistory(conversationId, maxDate),
  markReadUpTo: (conversationId, time) => useChatStore.getState().markReadUpTo(conversationId, time),
  onNotParticipant: (conversationId) =>
    protocol.forgetConversationNotMine(conversationId, "chat.readHistory"),
});

/** What `startChat` has opened, for `stopChat` to close. */
let running: { channel: ChatChannel; appState: { remove(): void }; stopRouting(): void } | undefined;

export const {
  sendTextMessage,
  storeTextMessage,
  sendContactMessage,
  sendStickerMessage,
  sendLocationMessage,
  sendLiveLocationStart,
  sendGroupCallStart,
  sendAddressedKeyEnvelope,
  sendEditMessage,
  sendReaction,
  sendDeleteMessage,
  sendPreparedEnvelope,
  sendCaptionContinuation,
  passCaptionRest,
  markStatus,
  cancelUnsent,
  retrySendMessage,
  flushQueuedMessages,
  flushAcks,
  finishArrived,
  settle,
  behindSent,
  ingestFromPush,
  publishKeys,
  syncE2eeStatus,
  fetchConversations,
  mergeServerList,
  fetchConversation,
  fetchOrForget,
  noteConversationUpdate,
  requestPlaceholderAgain,
} = protocol;

export const { advance: advanceReadUpTo, retry: retryReadReceipt } = readReceipts;

/** A second call does nothing. In the background it connects only when the app is next active. */
export function startChat(): () => void {
  if (running) return stopChat;
  const stopRouting = routeRealtimeEvents(appDeps.state.myUserId);
  const channel = createChatChannel({
    onMessage: protocol.onMessage,
    onDrainComplete: protocol.onDrainComplete,
    onRealtimeEvent: emit,
    onConnected,
  });
  const connectIfActive = (state: typeof AppState.currentState) => {
    if (state === "active") void channel.start();
  };
  running = { channel, stopRouting, appState: AppState.addEventListener("change", connectIfActive) };
  setSignalChannel(channel);
  void useChatStore.getState().hydrate();
  protocol.start(channel);
  connectIfActive(AppState.currentState);
  return stopChat;
}

export function stopChat(): void {
  const ended = running;
  ended?.appState.remove();
  running = undefined;
  setSignalChannel(undefined);
  protocol.stop();
  void ended?.channel.stop();
  readReceipts.reset();
  ended?.stopRouting();
  resetSubscriptions();
  useTypingStore.getState().reset();
}

/** How many messages of the conversation have arrived and are still being decrypted. */
export function useChatPendingDecryption(conversationId: string): number {
  return useChatStore((state) => state.pendingIncoming[conversationId] ?? 0);
}

/** The server forgets what a connection watched, so the topics go out again first. */
function onConnected(): void {
  resubscribeAll();
  bestEffort(protocol.onConnected(), "[chat] работа после коннекта прервана:");
}
