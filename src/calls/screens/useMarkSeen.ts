import { stopAll } from "../../foundation/async/bestEffort";
import { onForeground } from "../../foundation/onForeground";
import { AppState } from "../../foundation/trackedToolkit";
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
    onForeground(markSeenIfInSight),
  ]);
}

/** The tab keeps its focus in a hidden app, where nobody sees it. */
function markSeenIfInSight(): void {
  if (AppState.currentState === "active") useCallHistoryStore.getState().markSeen();
}
