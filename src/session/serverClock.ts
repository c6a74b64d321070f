import { now as deviceNow } from "../platform/clock";
import type { IsoTime } from "../wire/records";

export type ServerClock = ReturnType<typeof createServerClock>;

/** The phone's clock, shifted by what the server has said of its own. */
export function createServerClock(now = deviceNow) {
  let offsetMs = 0;
  return {
    now: () => Math.trunc(now() + offsetMs),

    /** Turns a time that the server has written into this phone's; NaN when it is none. */
    toPhoneTime: (serverTime: IsoTime | number | null | undefined) =>
      new Date(serverTime ?? "").getTime() - offsetMs,

    /**
     * Call this when the server is asked, and what it returns with the time in the answer, which may have been cut to
     * the second. A shift that agrees with both moments is kept, so that a slow line does not put a good clock wrong.
     */
    ask() {
      const askedAt = now();
      return (serverTime: number, cutMs = 0) => {
        if (Number.isNaN(serverTime)) return;
        offsetMs = Math.min(Math.max(offsetMs, serverTime - now()), serverTime + cutMs - askedAt);
      };
    },
  };
}

export const serverClock = createServerClock();
