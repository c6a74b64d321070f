// Keeps the signed-in account in step with the server's update log. The hub only makes that prompt: every
// catch-up also works over HTTP.

import { UPDATES_DIFFERENCE_LIMIT, updatesApi } from "../../chatdata/updates/updatesApi";
import { bestEffort } from "../../foundation/async/bestEffort";
import { createRetries } from "../../foundation/async/retries";
import { AppState } from "../../foundation/trackedToolkit";
import { useUpdateStore } from "../../session/config/updateStore";
import { setPtsSink } from "../../session/transport/pts";
import { createUpdatesApplier } from "./applier";
import { appContext } from "./chats/appContext";
import { loadUpdatesCursor, saveUpdatesCursor } from "./cursor";
import { finishResync, initialSync, resync } from "./resync";
import { createUpdatesChannel, type UpdatesChannel } from "./updatesChannel";
import { type CatchUpReason, createUpdatesEngine } from "./updatesEngine";

const SUBSCRIBE_RETRY = "subscribe";

const retries = createRetries();
let channel: UpdatesChannel | undefined;
let appStateListener: { remove(): void } | undefined;

const engine = createUpdatesEngine({
  api: updatesApi,
  cursor: { load: loadUpdatesCursor, save: saveUpdatesCursor },
  applier: createUpdatesApplier(appContext),
  resync,
  finishResync,
  initialSync,
  ack: async (pts) => channel?.ack(pts),
  // This build can never get past such a page, so the gate stays for the rest of the process.
  onUnsupportedPage: () =>
    useUpdateStore.getState().noteUpgradeRequired({ storeUrl: "", minBuild: 0, sticky: true }),
});

export const { catchUp, notePushPts } = engine;

/** For any signed-in user. It has to start anew when a phone that waits has been let in. */
export function startUpdates(userId: string, isWaiting = false): () => void {
  if (engine.owner() === userId) return stopUpdates;
  stopUpdates();
  engine.start(userId, isWaiting);
  setPtsSink((pts) => {
    bestEffort(engine.notePts(pts, "mutation"), "[updates] курсор не прочитан:");
  });

  const own: UpdatesChannel = createUpdatesChannel({
    onUpdatesAvailable: () => void catchUp("channel"),
    onConnected() {
      retries.forget(SUBSCRIBE_RETRY);
      void subscribe(own, userId);
    },
  });
  channel = own;
  appStateListener = AppState.addEventListener("change", (state) => {
    if (state === "active") void connectAndCatchUp(own, "foreground");
  });
  void (AppState.currentState === "active" ? connectAndCatchUp(own, "start") : catchUp("start"));
  return stopUpdates;
}

export function stopUpdates(): void {
  engine.stop();
  retries.forgetAll();
  setPtsSink(null);
  appStateListener?.remove();
  appStateListener = undefined;
  void channel?.stop();
  channel = undefined;
}

async function connectAndCatchUp(own: UpdatesChannel, reason: CatchUpReason): Promise<void> {
  await own.start();
  await catchUp(reason);
  // The catch-up may have renewed the token or found a working origin: no need to wait for the hub's retry.
  if (own === channel && !own.isConnected() && AppState.currentState === "active") await own.start();
}

async function subscribe(own: UpdatesChannel, userId: string): Promise<void> {
  try {
    const from = await loadUpdatesCursor(userId);
    const page = await own.subscribe(from, UPDATES_DIFFERENCE_LIMIT);
    if (own !== channel) return;
    retries.forget(SUBSCRIBE_RETRY);
    await catchUp("channel", { from, page });
  } catch (error) {
    if (own !== channel) return;
    console.warn("[updates] Subscribe не прошёл, догоняю по HTTP:", error);
    // The server announces nothing on a connection that has not subscribed. A new one subscribes by itself.
    if (own.isConnected()) retries.later(SUBSCRIBE_RETRY, () => void subscribe(own, userId));
    await catchUp("channel");
  }
}
