import { useLayoutEffect } from "react";
import { pinWaitSecondsFrom } from "../../session/pin/pinRules";
import { useCountdown } from "./useCountdown";

/** The seconds until the next PIN may be tried, counting down; 0 without a pause. */
export function usePinPause(retryAt: string | null | undefined): number {
  const { seconds, restart } = useCountdown(pinWaitSecondsFrom(retryAt));
  // Before the frame is painted, so that the cells never look open during a new pause.
  useLayoutEffect(() => restart(pinWaitSecondsFrom(retryAt)), [retryAt, restart]);
  return seconds;
}
