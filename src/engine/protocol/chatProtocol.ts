/*
 * Builds the chat protocol as a set of functions that all work on one current period of work. The
 * period holds the shared state, and `open` makes it together with the key publishing, status sync
 * and queue flush that belong to it. Calls from outside are passed on to whichever period is
 * current when they are made. `stop` ends that period and at once opens the next, which `start`
 * later gives its channel. On each connection `onConnected` is meant to run first, and
 * `onDrainComplete` once the backlog has come in.
 */
import { bestEffort } from "../../foundation/async/bestEffort";
import { freshRun } from "../../foundation/async/freshRun";
import { singleFlight } from "../../foundation/async/singleFlight";
import type { Stop } from "../../foundation/async/stop";
import { createSerialQueue } from "../../platform/serialQueue";
import { createDebts } from "../../session/account/debts";
import * as conversations from "./conversations";
import type { ChatProtocolDeps, ProtocolChannel } from "./deps";
import * as e2eeStatus from "./e2eeStatus";
import { requestPlaceholderAgain } from "./heal/placeholders";
import { reparseUnsupported } from "./heal/reparse";
import { start } from "./lifecycle";
import { createPeriod, type Period } from "./period";
import { enqueueIncoming, finishArrived, ingestFromPush, onDrainComplete } from "./receive/incomingChain";
import { behindSent } from "./send/behindSent";
import { sendDeleteMessage, sendEditMessage } from "./send/changes";
import * as messages from "./send/messages";
import { payDeletion } from "./send/owedDeletions";
import * as queued from "./send/queued";
import { resumeReactions, sendReaction } from "./send/reactions";
import { passCaptionRest, sendPreparedEnvelope } from "./send/sendRows";
import { markStatus } from "./send/status";
import { sendAddressedKeyEnvelope } from "./send/toDevice";
import { cancelUnsent, retrySendMessage, unsentSeriesAfter } from "./send/unsent";
import { settle } from "./settle";

export type ChatProtocol = ReturnType<typeof createChatProtocol>;

/** Carries all chat traffic of whoever is signed in. Nothing runs until `start`, but pushes are taken. */
export function createChatProtocol(deps: ChatProtocolDeps) {
  /** Two runs at once could publish two sets of keys, also when the chat was restarted in between. */
  const publishing = createSerialQueue();
  // Must exist before `current`, since `open` hands it to every period. Passing `bound` here is
  // fine, because it reads `current` only when a debt is paid.
  const owedDeletions = createDebts("owedDeletions", bound(payDeletion));
  let stopPaying: Stop | undefined;
  // The first period has no earlier work to wait for, hence a promise that is already resolved.
  let current = open(Promise.resolve());

  function open(earlierWork: Promise<unknown>) {
    const period = createPeriod(deps, earlierWork, owedDeletions);
    // The single flight is made anew for each period and so cannot see a run begun in the last
    // one. The queue outside `open` spans both and keeps them apart.
    const publishKeys = singleFlight(() => publishing(() => e2eeStatus.publishKeys(period)));
    return {
      period,
      publishKeys,
      syncE2eeStatus: singleFlight(() => e2eeStatus.syncE2eeStatus(period, publishKeys)),
      flushQueuedMessages: freshRun(() => queued.flushQueuedMessages(period)),
    };
  }

  /** Each call belongs to the period in which it was made. */
  function bound<Args extends unknown[], Result>(run: (period: Period, ...args: Args) => Result) {
    // Reads `current` at the time of the call, so functions bound once below still reach the right
    // period after a restart.
    return (...args: Args) => run(current.period, ...args);
  }

  async function onConnected(): Promise<void> {
    // Taken once, before the first await. If a stop replaces `current` midway, the remaining steps
    // stay with the old period.
    const { period, syncE2eeStatus, flushQueuedMessages } = current;
    await syncE2eeStatus();
    void period.heal.tick("connected");
    // The merge takes a snapshot of the stored conversations before it asks the server, so they
    // have to be loaded by then.
    await period.state.ensureHydrated();
    // The flag spares one fetch only: after `fetchConversations` has merged, the next connect
    // clears it, and the one after that merges again.
    if (period.conversations.skipNextMerge) period.conversations.skipNextMerge = false;
    else await conversations.mergeServerList(period);
    // Runs even when the list could not be fetched, as that merge gives false and does not throw.
    // Nobody waits for the flush.
    void flushQueuedMessages();
  }

  async function onDrained(): Promise<void> {
    const { period } = current;
    onDrainComplete(period);
    await finishArrived(period);
    await period.state.ensureHydrated();
    await resumeReactions(period);
  }

  return {
    start(channel: ProtocolChannel) {
      // This is the imported `start`, not a call of the method itself.
      start(current.period, channel);
      stopPaying = owedDeletions.start();
    },
    stop() {
      stopPaying?.();
      // `end` is called on the old period first, and its promise goes to the new one as earlier
      // work. A push that comes between stop and start already lands in the new period.
      current = open(current.period.end());
    },
    reparseUnsupported: bound(reparseUnsupported),
    onMessage: bound(enqueueIncoming),
    onConnected,
    onDrainComplete: () =>
      bestEffort(onDrained(), "[chat] неотправленные реакции ждут следующего подключения:"),
    finishArrived: bound(finishArrived),
    ingestFromPush: bound(ingestFromPush),
    settle: bound(settle),
    behindSent: bound(behindSent),
    flushAcks: bound(({ acks }) => acks.flushAcks()),
    // Looks up `current` on each call. Handing out `current.publishKeys` itself would tie callers
    // to the first period for good.
    publishKeys: () => current.publishKeys(),
    syncE2eeStatus: () => current.syncE2eeStatus(),
    fetchConversations: bound(conversations.fetchConversations),
    mergeServerList: bound(conversations.mergeServerList),
    fetchConversation: bound(conversations.fetchConversation),
    fetchOrForget: bound(conversations.fetchOrForget),
    noteConversationUpdate: bound(conversations.noteConversationUpdate),
    requestPlaceholderAgain: bound(requestPlaceholderAgain),
    forgetConversationNotMine: bound(conversations.forgetConversationNotMine),
    sendTextMessage: bound(messages.sendTextMessage),
    storeTextMessage: bound(messages.storeTextMessage),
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
    markStatus: bound(markStatus),
    unsentSeriesAfter: bound(unsentSeriesAfter),
    cancelUnsent: bound(cancelUnsent),
    retrySendMessage: bound(retrySendMessage),
    flushQueuedMessages: () => current.flushQueuedMessages(),
  };
}
