/*
 * Signs in a scripted phone, installs its push handlers and puts the app in the background, so
 * that a test can send a push and look at the notifications, calls or navigation target that come
 * of it. It must be called inside a running test, since it registers a cleanup with
 * `onTestFinished`.
 */
import { onTestFinished, vi } from "vitest";
import { scriptedPhone } from "./scriptedPhone";

/**
 * `runAnHourAhead` takes this off the phone's time to get the server's: 12:00 on the phone is
 * 11:00 there.
 */
export const HOUR_MS = 3_600_000;

async function load() {
  // Three modules keep a name of their own; the exports of the others are merged, and on equal
  // names the later import wins.
  return {
    ...(await import("../../src/foundation/trackedToolkit")),
    engine: await import("../../src/engine/chatEngine"),
    history: await import("../../src/chatdata/db/forwarded"),
    updates: await import("../../src/engine/updates/updatesService"),
    ...(await import("../../src/chatdata/chatData")),
    ...(await import("../../src/routes/pendingNavigation")),
    ...(await import("../../src/session/account/stay")),
    ...(await import("../../src/session/serverClock")),
    ...(await import("../../src/platform/notifications")),
    ...(await import("../../src/notifications/push/broughtByHub")),
    ...(await import("../../src/notifications/push/handlers")),
    ...(await import("../../src/notifications/push/pushTest")),
    ...(await import("../../src/notifications/presses")),
    ...(await import("../../src/notifications/seenChat")),
    ...(await import("../../src/notifications/withdraw")),
    ...(await import("../../src/calls/group/invites")),
    ...(await import("../../src/calls/signalling/runner")),
    ...(await import("../../src/calls/state/callStore")),
    ...(await import("../../src/calls/state/callHistoryStore")),
    ...(await import("../../src/calls/state/callWork")),
  };
}

export type PushPhone = Awaited<ReturnType<typeof pushPhone>>;

/** A signed-in phone with a scripted server, whose app is out of sight and handles pushes. It speaks English. */
export async function pushPhone() {
  const phone = await scriptedPhone({ load });
  const { notifications, appState, push, device } = phone.testPlatform;
  device.set({ localeIdentifier: "en-US" });
  await phone.signIn();
  phone.setUpPushHandlers();
  phone.setupForegroundHandler();
  appState.set("background");
  // For tests that fake the clock, so that it does not stay faked for the next one.
  onTestFinished(() => void vi.useRealTimers());
  return {
    ...phone,
    notifications,
    shown: notifications.shown,
    // A copy of the ids at the moment of the call, whereas `shown` is the platform's own map and
    // goes on changing.
    shownIds: () => [...notifications.shown.keys()],
    push: (data: Record<string, string>, state: "active" | "background" = "background") => push(data, state),
    calls: phone.useCallStore.getState,
    /** The phone's clock is an hour ahead, and the server has said so. */
    runAnHourAhead: () => phone.serverClock.ask()(Date.now() - HOUR_MS),
    target: () => phone.usePendingNavStore.getState().target,
  };
}

/** In Unix seconds, as a push says it. */
export const inSeconds = (seconds: number) => String(Math.floor(Date.now() / 1000) + seconds);
