import { vi } from "vitest";
import type { Failure } from "../../src/platform/internal/failures";
import { createSerialQueue } from "../../src/platform/serialQueue";

// A whole app without a screen, started as the shell starts it.

/** The module registry and the phone's name belong to the process. */
const oneAtATime = createSerialQueue();

async function loadApp() {
  return {
    ...(await import("../../src/platform/testing")),
    ...(await import("../../src/calls/api/phoneApi")),
    ...(await import("../../src/calls/oneToOne/startOutgoingCall")),
    ...(await import("../../src/calls/signalling/runner")),
    ...(await import("../../src/calls/state/callHistoryStore")),
    ...(await import("../../src/calls/state/callStore")),
    ...(await import("../../src/calls/state/closing")),
    ...(await import("../../src/chatdata/chatData")),
    ...(await import("../../src/chatdata/db/handle")),
    ...(await import("../../src/chatdata/directory/memberName")),
    ...(await import("../../src/chatdata/directory/userDirectoryStore")),
    ...(await import("../../src/chatdata/reactions/reactionRules")),
    ...(await import("../../src/chatdata/thread/statusGlyph")),
    ...(await import("../../src/chats/actions/chatActions")),
    ...(await import("../../src/chats/actions/contactActions")),
    ...(await import("../../src/chats/actions/directChats")),
    ...(await import("../../src/chats/actions/groupActions")),
    ...(await import("../../src/chats/contacts/chatTitles")),
    ...(await import("../../src/chats/contacts/contactsStore")),
    ...(await import("../../src/chats/contacts/personLookup")),
    ...(await import("../../src/chats/reports/reportActions")),
    ...(await import("../../src/engine/chatEngine")),
    ...(await import("../../src/engine/hub/appHub")),
    ...(await import("../../src/engine/updates/updatesService")),
    ...(await import("../../src/location/live/liveLocationStore")),
    ...(await import("../../src/location/live/liveSharing")),
    ...(await import("../../src/media/download/download")),
    ...(await import("../../src/media/queue/mediaQueue")),
    ...(await import("../../src/platform/files")),
    ...(await import("../../src/profile/accountApi")),
    ...(await import("../../src/profile/avatar/saveAvatar")),
    ...(await import("../../src/profile/moods/moodPhotosStore")),
    ...(await import("../../src/profile/moods/uploadMoodPhoto")),
    ...(await import("../../src/security/account/pin/accountPin")),
    ...(await import("../../src/security/backup/backupApi")),
    ...(await import("../../src/security/backup/backupService")),
    ...(await import("../../src/security/backup/backupStore")),
    ...(await import("../../src/security/backup/keys/keyStorage")),
    ...(await import("../../src/security/backup/policy")),
    ...(await import("../../src/security/backup/recoveryKeyToShow")),
    ...(await import("../../src/security/backup/restoreBackup")),
    ...(await import("../../src/security/backup/restoreQuestion")),
    ...(await import("../../src/security/devices/devicesStore")),
    ...(await import("../../src/security/link/deviceLinkStore")),
    ...(await import("../../src/security/link/phoneSide")),
    ...(await import("../../src/security/link/tabletSide")),
    ...(await import("../../src/security/primarySwitch/primarySwitchApi")),
    ...(await import("../../src/security/primarySwitch/primarySwitchStore")),
    ...(await import("../../src/security/primarySwitch/refreshPrimarySwitch")),
    ...(await import("../../src/security/primarySwitch/switchFlows")),
    ...(await import("../../src/security/transfer/untilTaken")),
    ...(await import("../../src/session/account/authStore")),
    ...(await import("../../src/session/account/bootstrapStore")),
    ...(await import("../../src/session/account/signOut")),
    ...(await import("../../src/session/account/stay")),
    ...(await import("../../src/session/device/deviceId")),
    ...(await import("../../src/session/device/devicesApi")),
    ...(await import("../../src/session/pin/accountPinApi")),
    ...(await import("../../src/session/pin/accountPinStore")),
    ...(await import("../../src/session/pin/rememberedPin")),
    ...(await import("../../src/session/signIn/authApi")),
    ...(await import("../../src/session/signIn/authResult")),
    ...(await import("../../src/session/signIn/signUp")),
    ...(await import("../../src/session/transport/refreshGate")),
    ...(await import("../../src/shell/startup/bootstrap/runner")),
    ...(await import("../../src/shell/startup/processServices")),
    ...(await import("../../src/shell/startup/setUpProcess")),
    ...(await import("../../src/shell/startup/userServices")),
    ...(await import("../../src/thread/pins/pinnedMessagesStore")),
    ...(await import("../../src/uikit/avatars/addresses")),
    ...(await import("../../src/uikit/avatars/providersStore")),
  };
}

/** Is asked before each call of the phone to the server, the hub and its storage. */
export type FailCall = (call: string) => Failure | undefined;

export type App = Awaited<ReturnType<typeof loadApp>>;

/** The same name again is the same phone, which finds what it had stored. */
export function startApp(phone: string, origin: string, failCall: FailCall = () => undefined): Promise<App> {
  return oneAtATime(async () => {
    vi.resetModules();
    process.env.PLATFORM_PROFILE = phone;
    const app = await loadApp();
    app.testPlatform.build.set("API_BASE_URL", origin);
    app.testPlatform.device.set({ localeIdentifier: "en-GB" });
    app.testPlatform.failCalls(failCall);
    app.setUpProcess();
    return app;
  });
}

/** The first load takes seconds, in which the clock of a story would run on. */
export async function loadPhone(): Promise<void> {
  (await startApp("unused", "http://localhost")).testPlatform.kill();
}

type Start = () => (() => void) | undefined | false;

/** Runs what `useAppServices` and the navigator's effects run, each anew when what it follows has changed. */
export function runServices(app: App): () => void {
  const running = new Map<string, { follows: unknown[]; stop: ReturnType<Start> }>();
  let isStopped = false;

  function run(name: string, follows: unknown[], start: Start) {
    const old = running.get(name);
    if (old?.follows.every((value, index) => value === follows[index])) return;
    if (old?.stop) old.stop();
    running.set(name, { follows, stop: start() });
  }

  function follow() {
    if (isStopped) return;
    const { user, deviceRole, linked } = app.useAuthStore.getState();
    const isPending = deviceRole === "pending";
    const isStarting = app.useBootstrapStore.getState().phase === "running";
    const hasKeys = app.useChatStore.getState().e2eeState === "this-device";
    const id = user?.id;
    const isIn = id !== undefined && !isPending;

    run("account", [user, isPending], () => void (user && app.hydrateAccount(user.id, isPending)));
    run("updates", [id], () => id !== undefined && app.startUpdates(id));
    run("messaging", [id, isPending], () => isIn && app.startMessaging());
    run("checks", [id, isPending, isStarting], () => isIn && !isStarting && app.startForegroundChecks());
    run("pushes", [user, isPending], () => user !== null && app.startPushServices());
    run("upkeep", [user, isPending], () => isIn && app.startUpkeep(id));
    run("switch", [isIn], () => void (isIn && app.refreshPrimarySwitch()));
    run("history", [isIn, isStarting, hasKeys], () => {
      if (!isIn || isStarting || !hasKeys) return;
      const take = linked ? app.takeLinkTransfer : app.takeTransferIfAny;
      app.untilTaken(take).catch((error) => console.warn("the history did not come:", error));
    });
  }

  // React, too, draws a change only after the code that has made it.
  const followSoon = () => void setImmediate(follow);
  const stops = [
    app.startProcessServices(),
    app.useAuthStore.subscribe(followSoon),
    app.useBootstrapStore.subscribe(followSoon),
    app.useChatStore.subscribe(({ e2eeState }, before) => e2eeState !== before.e2eeState && followSoon()),
  ];
  follow();

  return () => {
    isStopped = true;
    for (const stop of [...stops, ...[...running.values()].map(({ stop }) => stop)]) if (stop) stop();
  };
}
