/*
 * Loads all modules of the app anew for each start and merges their exports into one object, so
 * that several phones can live in one process, each with its own stores. A start clears the module
 * registry, puts the phone's name in the environment, imports the modules, sets the server's
 * address and the fault hook, and only then sets up the process. Since registry and environment
 * are shared, starts pass through one queue. The app's services are left to the caller, who starts
 * them on the app it gets back.
 */
import { vi } from "vitest";
import type { Failure } from "../../src/platform/internal/failures";
import { createSerialQueue } from "../../src/platform/serialQueue";

// A whole app without a screen, started as the shell starts it.

/** The module registry and the phone's name belong to the process. */
const oneAtATime = createSerialQueue();

/**
 * The imports are dynamic because a static one is bound once, and all phones would then share the
 * same stores. They run one after another, and modules that several of them need are loaded once
 * per start, so the parts of one app belong together. Merging has a rule: if two modules export
 * the same name, the later one wins without a word. `historyTransfer` stays a module under its own
 * key, so its exports do not mix with the others.
 */
async function loadApp() {
  return {
    ...(await import("../../src/platform/testing")),
    ...(await import("../../src/calls/api/phoneApi")),
    ...(await import("../../src/calls/oneToOne/startOutgoingCall")),
    ...(await import("../../src/calls/signalling/runner")),
    ...(await import("../../src/calls/state/callHistoryStore")),
    ...(await import("../../src/calls/state/callStore")),
    ...(await import("../../src/chatdata/chatData")),
    ...(await import("../../src/chatdata/db/dbKey")),
    ...(await import("../../src/chatdata/db/handle")),
    ...(await import("../../src/chatdata/directory/memberName")),
    ...(await import("../../src/chatdata/previews/boundPreview")),
    ...(await import("../../src/chatdata/reactions/reactionRules")),
    ...(await import("../../src/chatdata/thread/statusGlyph")),
    ...(await import("../../src/chats/actions/chatActions")),
    ...(await import("../../src/chats/actions/contactActions")),
    ...(await import("../../src/chats/actions/directChats")),
    ...(await import("../../src/chats/actions/firstMessages")),
    ...(await import("../../src/chats/actions/groupActions")),
    ...(await import("../../src/chats/contacts/chatTitles")),
    ...(await import("../../src/chats/contacts/contactsStore")),
    ...(await import("../../src/chats/contacts/personLookup")),
    ...(await import("../../src/chats/reports/reportActions")),
    ...(await import("../../src/engine/chatEngine")),
    ...(await import("../../src/engine/e2ee/e2ee")),
    ...(await import("../../src/engine/hub/appHub")),
    ...(await import("../../src/engine/updates/cursor")),
    ...(await import("../../src/engine/updates/updatesService")),
    ...(await import("../../src/location/live/liveLocationApi")),
    ...(await import("../../src/location/live/liveLocationStore")),
    ...(await import("../../src/location/live/liveSharing")),
    ...(await import("../../src/media/download/download")),
    ...(await import("../../src/media/queue/commitStep")),
    ...(await import("../../src/media/queue/mediaQueue")),
    ...(await import("../../src/media/queue/sendQueueStore")),
    ...(await import("../../src/media/transfer/chatMediaApi")),
    ...(await import("../../src/notifications/chatNotification")),
    ...(await import("../../src/notifications/push/handlers")),
    ...(await import("../../src/platform/files")),
    ...(await import("../../src/platform/keyValueStore")),
    ...(await import("../../src/profile/accountApi")),
    ...(await import("../../src/profile/avatar/saveAvatar")),
    ...(await import("../../src/profile/moods/moodPhotosStore")),
    ...(await import("../../src/profile/moods/uploadMoodPhoto")),
    ...(await import("../../src/security/account/pin/accountPin")),
    ...(await import("../../src/security/backup/backupApi")),
    ...(await import("../../src/security/backup/backupService")),
    ...(await import("../../src/security/backup/backupStore")),
    ...(await import("../../src/security/backup/keys/keyStorage")),
    ...(await import("../../src/security/backup/keys/recoveryKeyStorage")),
    ...(await import("../../src/security/backup/policy")),
    ...(await import("../../src/security/backup/recoveryKeyToShow")),
    ...(await import("../../src/security/backup/restoreBackup")),
    ...(await import("../../src/security/backup/restoreAnswer")),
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
    ...(await import("../../src/session/signIn/newPasswordEntry")),
    ...(await import("../../src/session/transport/apiTransport")),
    ...(await import("../../src/session/transport/endpointStore")),
    ...(await import("../../src/session/transport/refreshGate")),
    ...(await import("../../src/shell/startup/appServices")),
    ...(await import("../../src/shell/startup/setUpProcess")),
    ...(await import("../../src/shell/startup/userServices")),
    ...(await import("../../src/thread/pins/pinnedMessagesStore")),
    ...(await import("../../src/uikit/avatars/addresses")),
    ...(await import("../../src/uikit/avatars/providersStore")),
    historyTransfer: await import("../../src/shell/startup/historyTransfer"),
  };
}

/** Is asked before each call of the phone to the server, the hub and its storage. */
export type FailCall = (call: string) => Failure | undefined;

/**
 * Derived from the loader, so a module added there is at once part of what the deeds can
 * destructure.
 */
export type App = Awaited<ReturnType<typeof loadApp>>;

/** The same name again is the same phone, which finds what it had stored. */
export function startApp(phone: string, origin: string, failCall: FailCall = () => undefined): Promise<App> {
  // If two starts overlapped, the second would clear the registry amid the imports of the first,
  // whose modules would then come from two different loads, and some could read the other phone's
  // name.
  return oneAtATime(async () => {
    // Empties the registry only. Apps that were loaded before keep the modules they hold and run
    // on, and so does the queue above, which is imported statically.
    vi.resetModules();
    // Has to precede the imports, because a module may read it while it is being loaded. It keeps
    // this value until the next start.
    process.env.PLATFORM_PROFILE = phone;
    const app = await loadApp();
    // The address belongs to the platform that was just loaded, so it has to be set again at each
    // start, and before `setUpProcess`, which could otherwise meet the app without it.
    app.testPlatform.build.set("API_BASE_URL", origin);
    // Also before the set-up, so that calls made from there on are put to the hook. By default it
    // answers undefined, and nothing fails.
    app.testPlatform.failCalls(failCall);
    // Still within the queued task, so no other start can change the phone's name while this runs.
    app.setUpProcess();
    return app;
  });
}

/** The first load takes seconds, in which the clock of a story would run on. */
export async function loadPhone(): Promise<void> {
  // Later starts evaluate the modules again but find them already transformed, which makes them
  // much quicker. Await this before `startClock`; the app itself is of no use and is killed at
  // once.
  (await startApp("unused", "http://localhost")).testPlatform.kill();
}
