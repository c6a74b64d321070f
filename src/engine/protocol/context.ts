import type { MegolmIndexRecord } from "../../chatdata/model/bookkeeping";
import type { ReactionRow } from "../../chatdata/model/reaction";
import { parseIsoTime } from "../../chatdata/model/serverTimes";
import type { IncomingMessage } from "../../chatdata/writer/inputs";
import { createRetries, type Retries } from "../../foundation/async/retries";
import { now as systemNow } from "../../platform/clock";
import { createSerialQueue, type SerialQueue } from "../../platform/serialQueue";
import type { TransportEnvelope } from "../../wire/hub";
import type { ChatProtocolDeps, ProtocolChannel } from "./deps";
import { createSelfHeal, type SelfHeal } from "./heal/selfHeal";
import { type AckQueue, createAckQueue } from "./receive/ackQueue";
import { createPendingIncoming, type PendingIncoming } from "./receive/pendingIncoming";

/** One envelope on its way through the incoming chain. */
export interface Arrival {
  readonly envelope: TransportEnvelope;
  readonly source: "socket" | "push";
  /** This is the epoch in which the envelope arrived, which may be long before its turn. */
  readonly epoch: number;
  readonly arrivedAt: number;
  /** It has joined the batch, whose write counts it as no longer pending. */
  deferred?: true;
  /** The olm envelopes, from this one on, that are opened together when its turn comes. */
  olmAhead?: TransportEnvelope[];
}

export interface DeferredAppend extends Arrival {
  input: IncomingMessage;
}

/** A route says where a message goes, and in which epoch its sending began. */
export interface Route {
  conversationId: string;
  /** Not used in a group. */
  peerUserId?: string;
  epoch: number;
}

/** A stored outgoing row and its envelope, ready to be sent. */
export interface TextSeriesItem {
  msgId: string;
  plaintext: string;
  /** The envelope of an edit that goes out just before it. */
  correction?: string;
}

/** A reaction that is shown here and has not been sent yet. */
export interface ReactionDraft {
  route: Route;
  row: ReactionRow;
  /** This is the reaction that everybody else sees, and the one to go back to when the send fails. */
  before: ReactionRow | null;
  /** Absent once the wait is over. */
  cancelTimer?: () => void;
}

/**
 * What the protocol's modules share. It lives as long as the process; `start` and `stop` only open and close
 * a period of work, and the epoch tells those periods apart.
 */
export interface ProtocolContext extends ChatProtocolDeps {
  now(): number;
  /**
   * Raised by every stop. Work in flight is never cancelled: it takes the epoch when it begins, and compares
   * it after every await, before it writes or acknowledges. By then another account may be signed in.
   */
  epoch: number;
  channel?: ProtocolChannel;
  readonly heal: SelfHeal;
  readonly retries: Retries;

  /** The server's list has just been merged, so the next connect need not fetch it. */
  skipNextMerge: boolean;
  /** By conversation: when the server was asked and last said that the user is no participant. */
  readonly foreignConversations: Map<string, number>;
  /** By conversation: how many updates have come. An answer that one has overtaken is out of date. */
  readonly updateCounts: Map<string, number>;

  readonly incomingChain: SerialQueue;
  /** Socket envelopes on the chain whose turn has not come. */
  incomingDepth: number;
  /** Those of them that no look-ahead has covered yet, in their order. */
  upcoming: Arrival[];
  /** Ids that a look-ahead has found to be new; each answers one check for a duplicate. */
  readonly knownNew: Set<string>;
  /** The indexes of group messages that have been decrypted wait here, and are stored with the batch. */
  seenIndexes: MegolmIndexRecord[];
  /** Decrypted, and waiting to be written in one transaction. */
  deferredAppends: DeferredAppend[];
  deferredSince: number;
  /** This is the write of the previous batch, which runs beside the chain. It never fails. */
  backgroundCommit: Promise<void>;
  /** These are the ids in the open batch and in the one that is being written. */
  readonly deferredIds: Set<string>;
  /** By id: the envelopes whose turn has come, and that have not been acknowledged. */
  readonly heldBack: Map<string, TransportEnvelope>;
  readonly pending: PendingIncoming;
  readonly acks: AckQueue;
  /** By device address. */
  readonly lastResendAnswerAt: Map<string, number>;

  /** By conversation: the send that was started last, for as long as it is on its way. */
  readonly latestSends: Map<string, Promise<unknown>>;
  /** By the id of a media message: the rest of its caption, held until that message has an outcome. */
  readonly captionFollowers: Map<string, { conversationId: string; items: TextSeriesItem[] }>;
  readonly cancelledSends: Set<string>;
  /** By target, as is `reactionsInFlight`. */
  readonly reactionDrafts: Map<string, ReactionDraft>;
  readonly reactionsInFlight: Map<string, ReactionDraft>;
  /** Keeps a tap and the end of a send from interleaving between their reads and their writes. */
  readonly reactionSteps: SerialQueue;
}

export function createContext(deps: ChatProtocolDeps): ProtocolContext {
  const now = deps.now ?? systemNow;
  const context: ProtocolContext = {
    ...deps,
    now,
    epoch: 0,
    heal: createSelfHeal({ db: deps.db, now }),
    retries: createRetries(),
    skipNextMerge: false,
    foreignConversations: new Map(),
    updateCounts: new Map(),
    incomingChain: createSerialQueue(),
    incomingDepth: 0,
    upcoming: [],
    knownNew: new Set(),
    seenIndexes: [],
    deferredAppends: [],
    deferredSince: 0,
    backgroundCommit: Promise.resolve(),
    deferredIds: new Set(),
    heldBack: new Map(),
    pending: createPendingIncoming((counts) => deps.sink.pendingIncoming(counts)),
    acks: createAckQueue({
      hub: () => context.channel,
      rest: (ids) => deps.api.ackMessages(ids),
      clearJournal: (ids) => deps.e2ee.clearDecryptJournalEntries(ids),
    }),
    lastResendAnswerAt: new Map(),
    latestSends: new Map(),
    captionFollowers: new Map(),
    cancelledSends: new Set(),
    reactionDrafts: new Map(),
    reactionsInFlight: new Map(),
    reactionSteps: createSerialQueue(),
  };
  return context;
}

export function chatNotRunning(): Error {
  return new Error("чат не запущен");
}

/**
 * Returns the channel only while that epoch lasts, because the channel of a later one may belong to another
 * account.
 */
export function requireHub(context: ProtocolContext, epoch: number): ProtocolChannel {
  if (!context.channel || epoch !== context.epoch) throw chatNotRunning();
  return context.channel;
}

/** True, with a warning, when the protocol has been stopped since `epoch` was taken. */
export function sessionOver(context: ProtocolContext, epoch: number, label: string): boolean {
  if (epoch === context.epoch) return false;
  console.warn(`[chat] ${label}: сессия закончилась — без записи и ACK`);
  return true;
}

export function routeTo(context: ProtocolContext, conversationId: string, peerUserId?: string): Route {
  return { conversationId, peerUserId, epoch: context.epoch };
}

export function isGroup({ state }: ProtocolContext, conversationId: string): boolean {
  return state.conversation(conversationId)?.type === "group";
}

/** When the server took a message; now, when it did not say so readably. */
export function serverTimeOf(context: ProtocolContext, { createdAt }: { createdAt: string }): number {
  return parseIsoTime(createdAt) ?? context.now();
}

export function memberIdsOf({ state }: ProtocolContext, conversationId: string): string[] {
  return state.conversation(conversationId)?.members?.map(({ userId }) => userId) ?? [];
}
