import type { UnsentReaction } from "../../../chatdata/model/reaction";
import { createSerialQueue } from "../../../platform/serialQueue";
import type { Route } from "./outbox";

/** When its send fails, the user sees again what everybody else does. */
export interface ReactionDraft extends UnsentReaction {
  route: Route;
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
