import { useCallback, useEffect, useMemo } from "react";
import { onLeaving } from "../../foundation/inSight";
import { noteChatUnseen } from "../../notifications/seenChat";
import { useFocusEffect } from "../../platform/navigation";
import { createReadTracker, type ReadTracker } from "./readTracker";

/** Tells the conversation's tracker when the user can see the list. Every conversation gets a new one. */
export function useReadTracking(conversationId: string, covered: boolean): ReadTracker {
  const tracker = useMemo(() => createReadTracker(conversationId), [conversationId]);

  useEffect(() => tracker.setCovered(covered), [tracker, covered]);

  useFocusEffect(
    useCallback(() => {
      tracker.focus();
      return tracker.blur;
    }, [tracker]),
  );

  useEffect(() => onLeaving(noteChatUnseen), []);

  return tracker;
}
