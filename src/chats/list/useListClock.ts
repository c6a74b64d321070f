import type { ConversationMeta } from "../../chatdata/model/conversation";
import { nextMidnight } from "../../foundation/format/dates";
import { useSteppingClock } from "../../uikit/timers/useSteppingClock";

/** The time for the rows of the chat list, which look different at midnight and when a mute ends. */
export function useListClock(conversations: Readonly<Record<string, ConversationMeta>>): number {
  return useSteppingClock((time) =>
    Object.values(conversations).reduce(
      (soonest, { muteUntil = 0 }) => (muteUntil > time ? Math.min(soonest, muteUntil) : soonest),
      nextMidnight(time),
    ),
  );
}
