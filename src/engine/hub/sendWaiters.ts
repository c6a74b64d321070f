/*
 * Holds sends back until a connection arrives, the wait runs out or the owner fails them; the last
 * two reject with `HubDisconnectedError`.
 */
import { setTimer } from "../../platform/clock";
import type { HubConnection } from "../../platform/hub";
import { HubDisconnectedError } from "./hubErrors";

export const SEND_CONNECT_WAIT_MS = 10000;

/** The sends that wait for a connection, each for a limited time. */
export function createSendWaiters() {
  const waiters = new Set<(connection: HubConnection | null) => void>();

  function settleAll(connection: HubConnection | null) {
    // Runs over a copy, because each `settle` removes itself from the set.
    for (const settle of [...waiters]) settle(connection);
  }

  return {
    add: () =>
      new Promise<HubConnection>((resolve, reject) => {
        // The timer, `releaseAll` and `failAll` all end here. Leaving the set and cancelling the
        // timer means that a waiter is settled once.
        const settle = (connection: HubConnection | null) => {
          waiters.delete(settle);
          cancelTimer();
          if (connection) resolve(connection);
          else reject(new HubDisconnectedError());
        };
        const cancelTimer = setTimer(() => settle(null), SEND_CONNECT_WAIT_MS);
        waiters.add(settle);
      }),
    releaseAll: (connection: HubConnection) => settleAll(connection),
    failAll: () => settleAll(null),
  };
}
