import { parseIsoTime } from "../../chatdata/model/serverTimes";
import { Lifetime } from "../../foundation/async/lifetime";
import { createRetries } from "../../foundation/async/retries";
import type { Debts } from "../../session/account/debts";
import { createConversationNotes } from "./conversationNotes";
import type { ChatProtocolDeps, ProtocolChannel } from "./deps";
import { createHealing } from "./heal/healing";
import { createAckQueue } from "./receive/ackQueue";
import { createInbox } from "./receive/inbox";
import { createPendingIncoming } from "./receive/pendingIncoming";
import { createOutbox } from "./send/outbox";
import { createReactionDrafts } from "./send/reactionDrafts";

export type Period = ReturnType<typeof createPeriod>;

/**
 * Everything that the protocol holds from one stop to the next. Whatever begins in a period reads, writes, sends and
 * acknowledges through it; all that fails once it is over, so a late answer ends there. It has a channel only from
 * `start` on, but takes pushes before.
 */
export function createPeriod(deps: ChatProtocolDeps, earlierWork: Promise<unknown>, owedDeletions: Debts) {
  const { sink, hooks, appBuild, now } = deps;
  const lifetime = new Lifetime();
  const db = lifetime.guardAnswers(deps.db);
  let channel: ProtocolChannel | undefined;

  const openChannel = () => (lifetime.isOver ? undefined : channel);

  function runningChannel(): ProtocolChannel {
    const running = openChannel();
    if (!running) throw new Error("чат не запущен");
    return running;
  }

  const pending = createPendingIncoming((counts) => {
    if (!lifetime.isOver) sink.pendingIncoming(counts);
  });
  const acks = createAckQueue({
    hub: openChannel,
    rest: (ids) => deps.api.ackMessages(ids),
    clearJournal: (ids) => deps.e2ee.clearDecryptJournalEntries(ids),
  });
  const retries = createRetries();

  const inbox = createInbox(pending, earlierWork);
  const outbox = createOutbox(owedDeletions);
  const reactions = createReactionDrafts();
  const heal = createHealing({ db, now });

  return {
    db,
    writer: lifetime.guard(deps.writer),
    api: lifetime.guardAnswers(deps.api),
    e2ee: lifetime.guardAnswers(deps.e2ee),
    hub: lifetime.guardAnswers<Pick<ProtocolChannel, "whenConnected" | "send" | "sendRoomKeys" | "ping">>({
      whenConnected: async (request) => runningChannel().whenConnected(request),
      send: async (request) => runningChannel().send(request),
      sendRoomKeys: async (...message) => runningChannel().sendRoomKeys(...message),
      ping: async () => runningChannel().ping(),
    }),
    state: {
      ...deps.state,
      ensureHydrated: () => lifetime.within(deps.state.ensureHydrated()),
      ensureThreadLoaded: (id: string) => lifetime.within(deps.state.ensureThreadLoaded(id)),
    },
    acks: {
      flushAcks: acks.flushAcks,
      queueAck(...ack: Parameters<typeof acks.queueAck>) {
        lifetime.check();
        acks.queueAck(...ack);
      },
    },
    retries: {
      forget: retries.forget,
      later(...retry: Parameters<typeof retries.later>) {
        lifetime.check();
        retries.later(...retry);
      },
    },
    sink,
    hooks,
    appBuild,
    now,

    inbox,
    outbox,
    reactions,
    heal,
    conversations: createConversationNotes(),

    isOver: () => lifetime.isOver,
    isRunning: () => openChannel() !== undefined,
    isConnected: () => openChannel()?.isConnected() ?? false,
    /** Looking at another app must not stop what is being sent. */
    keepConnected: () => openChannel()?.keepOpen(),
    /** For what must not even begin while the chat is stopped. */
    requireRunning: () => void runningChannel(),

    connectTo(given: ProtocolChannel): void {
      channel = given;
    },

    /**
     * Waits for nothing. Envelopes that were not written yet stay unacknowledged, and so come again. Completes when
     * the last write has ended: the next period waits for it, to know its envelopes as duplicates.
     */
    end(): Promise<unknown> {
      lifetime.end();
      // The channel is gone by now, so these go by REST.
      void acks.flushAcks();
      heal.stopSelfHeal();
      sink.placeholder({ op: "clear" });
      retries.forgetAll();
      // Drafts that are already shown stay on screen: they are neither sent nor rolled back.
      for (const draft of reactions.waiting.values()) draft.cancelTimer?.();
      pending.cancelPublish();
      sink.pendingIncoming({});
      return inbox.chain(() => inbox.batch.previousWrite);
    },
  };
}

/** When the server took a message; now, when it did not say so readably. */
export function serverTimeOf(period: Period, { createdAt }: { createdAt: string }): number {
  return parseIsoTime(createdAt) ?? period.now();
}

export function isGroup({ state }: Period, conversationId: string): boolean {
  return state.conversation(conversationId)?.type === "group";
}

export function memberIdsOf({ state }: Period, conversationId: string): string[] {
  return state.conversation(conversationId)?.members?.map(({ userId }) => userId) ?? [];
}
