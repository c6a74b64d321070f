import { singleFlight } from "../../foundation/async/singleFlight";
import { createContext, type ProtocolContext } from "./context";
import * as conversations from "./conversations";
import type { ChatProtocolDeps } from "./deps";
import * as e2eeStatus from "./e2eeStatus";
import { requestPlaceholderAgain } from "./heal/placeholders";
import { reparseUnsupported } from "./heal/reparse";
import { start, stop } from "./lifecycle";
import { enqueueIncoming, finishArrived, ingestFromPush, onDrainComplete } from "./receive/incomingChain";
import { sendDeleteMessage, sendEditMessage } from "./send/changes";
import * as messages from "./send/messages";
import { passCaptionRest, sendPreparedEnvelope } from "./send/outcome";
import * as queued from "./send/queued";
import { sendReaction } from "./send/reactions";
import { sendAddressedKeyEnvelope } from "./send/toDevice";
import { cancelUnsent, retrySendMessage, unsentSeriesAfter } from "./send/unsent";
import { settle } from "./settle";

export type ChatProtocol = ReturnType<typeof createChatProtocol>;

/** Carries all chat traffic of whoever is signed in. Nothing runs until `start`, but pushes are taken. */
export function createChatProtocol(deps: ChatProtocolDeps) {
  const context = createContext(deps);

  function bound<Args extends unknown[], Result>(run: (context: ProtocolContext, ...args: Args) => Result) {
    return (...args: Args) => run(context, ...args);
  }

  // Two runs at once could publish two sets of keys.
  const publishKeys = singleFlight(bound(e2eeStatus.publishKeys));
  const syncE2eeStatus = singleFlight(() => e2eeStatus.syncE2eeStatus(context, publishKeys));
  const flushQueuedMessages = singleFlight(bound(queued.flushQueuedMessages));

  async function onConnected(): Promise<void> {
    const { epoch } = context;
    await syncE2eeStatus();
    if (epoch !== context.epoch) return;
    void context.heal.tick("connected");
    await context.state.ensureHydrated();
    if (epoch !== context.epoch) return;
    if (context.skipNextMerge) context.skipNextMerge = false;
    else await conversations.mergeServerList(context);
    void flushQueuedMessages();
  }

  return {
    start: bound(start),
    stop: bound(stop),
    reparseUnsupported: bound(reparseUnsupported),
    onMessage: bound(enqueueIncoming),
    onConnected,
    onDrainComplete: bound(onDrainComplete),
    finishArrived: bound(finishArrived),
    ingestFromPush: bound(ingestFromPush),
    settle: bound(settle),
    flushAcks: context.acks.flushAcks,
    publishKeys,
    syncE2eeStatus,
    hydrateServerConversations: bound(conversations.hydrateServerConversations),
    hydrateConversation: bound(conversations.hydrateConversation),
    hydrateOrForget: bound(conversations.hydrateOrForget),
    noteConversationUpdate: bound(conversations.noteConversationUpdate),
    requestPlaceholderAgain: bound(requestPlaceholderAgain),
    forgetConversationNotMine: bound(conversations.forgetConversationNotMine),
    sendTextMessage: bound(messages.sendTextMessage),
    sendContactMessage: bound(messages.sendContactMessage),
    sendStickerMessage: bound(messages.sendStickerMessage),
    sendLocationMessage: bound(messages.sendLocationMessage),
    sendLiveLocationStart: bound(messages.sendLiveLocationStart),
    sendGroupCallStart: bound(messages.sendGroupCallStart),
    sendAddressedKeyEnvelope: bound(sendAddressedKeyEnvelope),
    sendEditMessage: bound(sendEditMessage),
    sendReaction: bound(sendReaction),
    sendDeleteMessage: bound(sendDeleteMessage),
    sendPreparedEnvelope: bound(sendPreparedEnvelope),
    sendCaptionContinuation: bound(messages.sendCaptionContinuation),
    passCaptionRest: bound(passCaptionRest),
    unsentSeriesAfter: bound(unsentSeriesAfter),
    cancelUnsent: bound(cancelUnsent),
    retrySendMessage: bound(retrySendMessage),
    flushQueuedMessages,
  };
}
