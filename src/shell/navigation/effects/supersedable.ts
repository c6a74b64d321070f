import { bestEffort } from "../../../foundation/async/bestEffort";

/**
 * Starts an effect's slow work and returns the effect's clean-up. That does not interrupt the work:
 * it only tells it, through `isWanted`, that its result no longer belongs on the screen.
 */
export function supersedable(work: (isWanted: () => boolean) => Promise<void>): () => void {
  let wanted = true;
  bestEffort(work(() => wanted));
  return () => {
    wanted = false;
  };
}
