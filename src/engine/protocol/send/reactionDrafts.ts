import type { ReactionRow } from "../../../chatdata/model/reaction";
import { createSerialQueue } from "../../../platform/serialQueue";
import type { Route } from "./outbox";

/** A reaction that is shown here and has not been sent yet. */
export interface ReactionDraft {
  route: Route;
  row: ReactionRow;
  /** This is the reaction that everybody else sees, and the one to go back to when the send fails. */
  before: ReactionRow | null;
  /** Absent once the wait is over. */
  cancelTimer?: () => void;
}

export type ReactionDrafts = ReturnType<typeof createReactionDrafts>;

export function createReactionDrafts() {
  return {
    /** By target, as is `inFlight`. */
    waiting: new Map<string, ReactionDraft>(),
    inFlight: new Map<string, ReactionDraft>(),
    /** Keeps a tap and the end of a send from interleaving between their reads and their writes. */
    steps: createSerialQueue(),
  };
}
