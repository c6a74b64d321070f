import { useCallback, useEffect, useState } from "react";
import { usePresenceStore } from "../../chatdata/directory/presenceStore";
import { isRecord } from "../../foundation/json";
import { useLatest } from "../../foundation/useLatest";
import { useFocusEffect } from "../../platform/navigation";
import { createVisiblePresenceTracker, isStale } from "./presenceTracker";

export const PRESENCE_VIEWABILITY = { itemVisiblePercentThreshold: 50, minimumViewTime: 100 };

export interface VisiblePresenceOptions<Row> {
  initialBatch?: number;
  /** By default, the row's `userId`. */
  userIdOf?(row: Row): string | undefined;
}

function ownUserId(row: unknown): string | undefined {
  return isRecord(row) && typeof row.userId === "string" ? row.userId : undefined;
}

/** Keeps the presence of a list's visible people fresh while its screen has the focus. Spread the result on the list. */
export function useVisiblePresence<Row>(
  userIds: readonly string[],
  { initialBatch, userIdOf = ownUserId }: VisiblePresenceOptions<Row> = {},
) {
  const [tracker] = useState(() =>
    createVisiblePresenceTracker({
      refresh: (ids) => void usePresenceStore.getState().refresh(ids),
      isStale: (id, now) => isStale(usePresenceStore.getState().statuses[id], now),
      initialBatch,
    }),
  );

  useEffect(() => tracker.setAll(userIds), [tracker, userIds]);

  useFocusEffect(
    useCallback(() => {
      tracker.focus();
      return tracker.blur;
    }, [tracker]),
  );

  // A list refuses a new visibility callback, so the one it has must find the latest mapping.
  const latestUserIdOf = useLatest(userIdOf);
  const onViewableItemsChanged = useCallback(
    ({ viewableItems }: { viewableItems: readonly { item: Row }[] }) =>
      tracker.setVisible(viewableItems.flatMap(({ item }) => latestUserIdOf.current(item) || [])),
    [tracker, latestUserIdOf],
  );

  return { onViewableItemsChanged, viewabilityConfig: PRESENCE_VIEWABILITY };
}
