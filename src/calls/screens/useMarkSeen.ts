import { stopAll } from "../../foundation/async/stop";
import { areScreensInSight, onSight } from "../../foundation/inSight";
import { useFocusEffect } from "../../platform/navigation";
import { useCallHistoryStore } from "../state/callHistoryStore";

/** A call that ends while the user looks at the history is seen at once, and adds nothing to the badge. */
export function useMarkSeen(): void {
  useFocusEffect(followHistory);
}

function followHistory(): () => void {
  markSeenIfInSight();
  return stopAll([
    useCallHistoryStore.subscribe(({ entries }, before) => entries !== before.entries && markSeenIfInSight()),
    onSight(markSeenIfInSight),
  ]);
}

function markSeenIfInSight(): void {
  if (areScreensInSight()) useCallHistoryStore.getState().markSeen();
}
