/*
 * Turns each notification of the kit's store into three pieces of React state: the list of others,
 * whether the user speaks, and whether anybody else has been seen.
 */
import { useEffect, useState } from "react";
import { type GetStore, subscribeToStore } from "../../conference/kitStore";
import { type GroupRosterEntry, groupRoster, localSpeaking, sameRoster, withoutMe } from "./roster";

/** The others in the room. The kit's state changes often, the list only when somebody's tile would. */
export function useRoster(getStore: GetStore, myUserId: string) {
  const [roster, setRoster] = useState<GroupRosterEntry[]>([]);
  const [speaking, setSpeaking] = useState(false);
  const [othersSeen, setOthersSeen] = useState(false);

  useEffect(
    () =>
      subscribeToStore(getStore, () => {
        const state = getStore()?.getState() ?? {};
        const next = withoutMe(groupRoster(state), myUserId);
        // Returning the previous array lets React skip the update.
        setRoster((previous) => (sameRoster(previous, next) ? previous : next));
        setSpeaking(localSpeaking(state));
        // This is not set back, so it stays true after the others have left.
        if (next.length > 0) setOthersSeen(true);
      }),
    [getStore, myUserId],
  );

  return { roster, speaking, othersSeen };
}
