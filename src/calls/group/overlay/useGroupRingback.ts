import { useEffect, useState } from "react";
import { setTimer } from "../../../platform/clock";
import { useAppConfigStore } from "../../../session/config/appConfigStore";
import { useRingback, wantGroupRingback } from "../../conference/ringback";

/** Whoever rang the others hears the tone until one of them comes, or the ring time is over. */
export function useGroupRingback({
  rang,
  othersSeen,
  ending,
}: {
  rang: boolean;
  othersSeen: boolean;
  ending: boolean;
}): void {
  const [ringExpired, setRingExpired] = useState(false);
  useRingback(wantGroupRingback({ rang, othersSeen, ringExpired, ending }));

  useEffect(() => {
    if (rang)
      return setTimer(
        () => setRingExpired(true),
        useAppConfigStore.getState().config.callRingTimeoutSec * 1000,
      );
  }, [rang]);
}
