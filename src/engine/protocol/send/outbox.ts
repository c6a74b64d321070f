import type { StatusChange } from "../../../chatdata/writer/inputs";
import type { Debts } from "../../../session/account/debts";
import type { Lines } from "./line";

/** Where a message goes. */
export interface Route {
  conversationId: string;
  /** Not used in a group. */
  peerUserId?: string;
}

/** A stored outgoing row and its envelope, ready to be sent. */
export interface PreparedRow {
  msgId: string;
  plaintext: string;
  /** The envelope of an edit that goes out just before it. */
  correction?: string;
}

export type Outbox = ReturnType<typeof createOutbox>;

/** What sending keeps in memory. */
export function createOutbox(owedDeletions: Debts) {
  return {
    /** Of cancelled messages that others may have got. They outlast the period. */
    owedDeletions,
    /** Single attempts, edits and other commands: see `inTurn`. */
    latestSends: new Map() as Lines,
    /** What is being stored, in order to be sent. */
    storing: new Map() as Lines,
    /** Messages go out in the order in which they were sent, however many attempts each of them takes. */
    sending: new Map() as Lines,
    /** By the id of a media message: the rest of its caption, held until that message has an outcome. */
    captionFollowers: new Map<string, { conversationId: string; items: Promise<PreparedRow[]> }>(),
    cancelledSends: new Set<string>(),
    /** The messages that this period has set out to send. An earlier run has left the others that are "sending". */
    begun: new Set<string>(),
    /** Those of them that may have reached the server. */
    tried: new Set<string>(),
    /** By message: the status that the storage has not taken yet. */
    unwritten: new Map<string, StatusChange>(),
    /** See `frankingSecret`. */
    frankingSecret: undefined as Promise<string> | undefined,
    /** False when the last read has found no message that waits for its peer's keys, which spares others the same. */
    mayHaveQueued: true,
  };
}
