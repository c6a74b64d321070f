import { getStatus } from "../../foundation/errors/apiError";
import { wait } from "../../platform/clock";

/** A phone that leaves its Wi-Fi is back on a network after about this long. */
const NETWORK_CHANGE_MS = 2000;

/**
 * For a call that changes nothing where it has arrived before. Without an answer nobody knows whether it has, so it is
 * made once more.
 */
export async function untilAnswered<Answer>(call: () => Promise<Answer>): Promise<Answer> {
  try {
    return await call();
  } catch (error) {
    if (getStatus(error) !== undefined) throw error;
    await wait(NETWORK_CHANGE_MS);
    return call();
  }
}
