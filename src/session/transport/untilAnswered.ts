import { getStatus } from "../../foundation/errors/apiError";
import { errorCodeOf } from "../../foundation/errors/errorBody";
import { now, wait } from "../../platform/clock";
import { currentStay } from "../account/stay";

/** A phone that leaves its Wi-Fi is back on a network after about this long, and a server that restarts is back as well. */
const SHORT_OUTAGE_MS = 2000;

/** A phone that has slept meanwhile would change back what others, or the user's other device, have changed since. */
const REPEAT_WITHIN_MS = 30_000;
/** For what goes out through the hub, which takes 30 s to notice that its line has gone silent. */
export const HUB_REPEAT_WITHIN_MS = 45_000;

/**
 * For a call that changes nothing where it has arrived before. When no answer comes, or only that of a server in
 * trouble, nobody knows whether it has, so it is made once more, unless that is long ago.
 */
export async function untilAnswered<Answer>(
  call: () => Promise<Answer>,
  repeatWithinMs = REPEAT_WITHIN_MS,
): Promise<Answer> {
  const stay = currentStay();
  // What a signed-out device asks is in nobody's name.
  const isSignedOut = stay.isOver;
  const madeAt = now();
  try {
    return await call();
  } catch (error) {
    if (isRefused(error)) throw error;
    const pause = () => wait(SHORT_OUTAGE_MS);
    // Whoever signs in meanwhile would make the call in their own name.
    await (isSignedOut ? pause() : stay.within(pause));
    if (now() - madeAt > repeatWithinMs) throw error;
    return call();
  }
}

/** Whether the server has answered. The hub gives a code instead of a status. */
export function isRefused(error: unknown): boolean {
  const status = getStatus(error);
  if (status !== undefined) return status < 500;
  const code = errorCodeOf(error);
  return code !== undefined && code !== "INTERNAL";
}
