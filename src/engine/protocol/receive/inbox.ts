import type { IncomingMessage } from "../../../chatdata/writer/inputs";
import { createSerialQueue } from "../../../platform/serialQueue";
import type { TransportEnvelope } from "../../../wire/hub";
import type { PendingIncoming } from "./pendingIncoming";

/** One envelope on its way through the incoming chain. */
export interface Arrival {
  readonly envelope: TransportEnvelope;
  readonly source: "socket" | "push";
  readonly arrivedAt: number;
  /** It has joined the batch, whose write counts it as no longer pending. */
  deferred?: true;
  /** The server's time of its chat's latest deletion, or 0, when a look-ahead has read it. */
  chatDeletedAt?: number;
  /** The olm envelopes, from this one on, that are opened together when its turn comes. */
  olmAhead?: TransportEnvelope[];
}

export interface DeferredAppend extends Arrival {
  input: IncomingMessage;
}

export type Inbox = ReturnType<typeof createInbox>;

/** What receiving keeps in memory. The first envelope's turn comes when the work of the period before has ended. */
export function createInbox(pending: PendingIncoming, earlierWork: Promise<unknown>) {
  const chain = createSerialQueue();
  void chain(() => earlierWork);
  return {
    chain,
    /** Socket envelopes on the chain whose turn has not come. */
    depth: 0,
    /** Those of them that no look-ahead has covered yet, in their order. */
    upcoming: [] as Arrival[],
    /** Ids that a look-ahead has found to be new; each answers one check for a duplicate. */
    knownNew: new Set<string>(),
    /** By id: the envelopes whose turn has come, and that have not been acknowledged. */
    heldBack: new Map<string, TransportEnvelope>(),
    pending,
    batch: {
      /** Decrypted, and waiting to be written in one transaction. */
      items: [] as DeferredAppend[],
      openedAt: 0,
      /** The ids in this batch and in the one that is being written. */
      ids: new Set<string>(),
      /** This is the write of the previous batch, which runs beside the chain. It never fails. */
      previousWrite: Promise.resolve(),
    },
  };
}
