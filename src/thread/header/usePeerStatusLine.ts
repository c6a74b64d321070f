/*
 * Turns a peer's stored presence into the header's status text and online flag. Both exported
 * hooks read the same store, but only usePeerStatusLine refreshes it; usePeerOnline reports
 * whatever the store holds.
 */
import { useCallback, useEffect, useState } from "react";
import { usePresenceStore } from "../../chatdata/directory/presenceStore";
import { PRESENCE_REFRESH_MS } from "../../chats/presence/presenceTracker";
import { isOnline, statusLine } from "../../chats/presence/statusLine";
import { now, setRepeating } from "../../platform/clock";
import { useFocusEffect } from "../../platform/navigation";

/** Keeps a line that counts minutes right, without asking the server. */
const CLOCK_TICK_MS = 15_000;

function usePeerStatus(userId: string | undefined) {
  return usePresenceStore((state) => (userId ? state.statuses[userId]?.status : undefined));
}

/** Asks the server only while the screen has the focus. */
export function usePeerStatusLine(userId: string | undefined): string | null {
  const status = usePeerStatus(userId);
  const [clock, setClock] = useState(now);
  // What setRepeating returns becomes the effect's cleanup, which React runs at unmount.
  useEffect(() => setRepeating(() => setClock(now()), CLOCK_TICK_MS), []);

  useFocusEffect(
    useCallback(() => {
      // With no user id there is neither a request nor a refresh timer.
      if (!userId) return;
      const refresh = () => {
        setClock(now());
        void usePresenceStore.getState().refresh([userId]);
      };
      // Asks as soon as the screen gains the focus, so the first answer does not depend on the
      // timer.
      refresh();
      return setRepeating(refresh, PRESENCE_REFRESH_MS);
    }, [userId]),
  );

  return statusLine(status, clock) ?? null;
}

export function usePeerOnline(userId: string | undefined): boolean {
  return isOnline(usePeerStatus(userId));
}
