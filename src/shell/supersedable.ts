import { bestEffort } from "../foundation/async/bestEffort";

/**
 * Starts slow work, and returns the function for when it is not wanted any more. That does not interrupt the work: it
 * only tells it, through `isWanted`, that its result no longer belongs on the screen.
 */
export function supersedable(work: (isWanted: () => boolean) => Promise<void>): () => void {
  let wanted = true;
  bestEffort(work(() => wanted));
  return () => {
    wanted = false;
  };
}
