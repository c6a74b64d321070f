import { wait } from "../../platform/clock";

const TRIES = 3;
const PAUSE_MS = 500;

/**
 * For what the server gives only once, such as the session for a mailed code. A storage that has failed mostly takes it
 * a moment later. The work must be one that can be repeated from its beginning.
 */
export async function untilStored(store: () => Promise<void>): Promise<void> {
  for (let tries = 1; tries < TRIES; tries++) {
    try {
      return await store();
    } catch (error) {
      console.warn("[auth] сессия не записалась, повторю:", error);
      await wait(PAUSE_MS);
    }
  }
  return store();
}
