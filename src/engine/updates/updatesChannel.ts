import { bestEffort } from "../../foundation/async/bestEffort";
import { setRepeating } from "../../platform/clock";
import type { DifferencePage } from "../../wire/updates";
import { attach, connection, detach, invokeIfConnected, isConnected } from "../hub/appHub";
import { invoke } from "../hub/hubConnection";

/** The server derives the user's "last seen" time from these pings. */
export const PING_INTERVAL_MS = 60000;

interface UpdatesChannelCallbacks {
  onUpdatesAvailable(): void;
  onConnected(): void;
}

/** The update log's use of the hub. */
export interface UpdatesChannel {
  /** Completes when the hub has made its attempt, successful or not; may be called again. */
  start(): Promise<void>;
  stop(): Promise<void>;
  isConnected(): boolean;
  /** Gives the first page, and has the server announce later updates on this connection. */
  subscribe(cursor: string | null, limit: number): Promise<DifferencePage>;
  /** Skipped without a connection. */
  ack(pts: string): Promise<void>;
}

function ping(): void {
  bestEffort(invokeIfConnected("Ping"), "[updates] Ping не прошёл:");
}

export function createUpdatesChannel(callbacks: UpdatesChannelCallbacks): UpdatesChannel {
  let cancelPing: (() => void) | undefined;

  function stopPing() {
    cancelPing?.();
    cancelPing = undefined;
  }

  function onConnected() {
    stopPing();
    cancelPing = setRepeating(ping, PING_INTERVAL_MS);
    callbacks.onConnected();
  }

  return {
    start() {
      const attached = attach("updates", {
        events: { updatesAvailable: () => callbacks.onUpdatesAvailable() },
        onConnected,
        onReconnecting: stopPing,
        onClosed: stopPing,
      });
      // If the chat connected first, the hub has announced that only to the owners who were attached at the
      // time.
      if (isConnected() && !cancelPing) onConnected();
      return attached;
    },
    stop() {
      stopPing();
      return detach("updates");
    },
    isConnected,
    async subscribe(cursor, limit) {
      const current = connection();
      if (!current) throw new Error("Канал апдейтов не поднят");
      return invoke(current, "Subscribe", cursor, limit);
    },
    ack: (pts) => invokeIfConnected("Ack", pts),
  };
}
