/*
 * Decides from the current state of several stores which services should be running, and hands
 * that list to a service runner. A change in a followed store queues one pass; the pass reads the
 * stores afresh, builds the whole list again and lets the runner apply it. Nothing is passed along
 * from the change itself, so a pass depends only on what the stores hold when it runs. The
 * returned function ends both the following and the services.
 */
import { useChatStore } from "../../chatdata/chatData";
import { startUpdates } from "../../engine/updates/updatesService";
import { bestEffort } from "../../foundation/async/bestEffort";
import { type Stop, stopAll } from "../../foundation/async/stop";
import { setAnalyticsUser } from "../../foundation/diagnostics/analytics";
import { applyInitialNotification } from "../../notifications/presses";
import { loadPinOffer } from "../../security/account/pin/pinOffer";
import { useDeviceLinkStore } from "../../security/link/deviceLinkStore";
import { sendOwedHistory } from "../../security/link/phoneSide";
import { refreshPrimarySwitch } from "../../security/primarySwitch/refreshPrimarySwitch";
import { useAuthStore } from "../../session/account/authStore";
import { useBootstrapStore } from "../../session/account/bootstrapStore";
import { syncLangpack } from "../../session/language/langpack";
import { useLanguageStore } from "../../session/language/languageStore";
import { useAccountPinStore } from "../../session/pin/accountPinStore";
import { pinSetupStage } from "../../session/pin/pinRules";
import { useSignUpDraftStore } from "../auth/signUp/signUpDraft";
import { isBootstrapBusy } from "./bootstrap/runner";
import { startHistoryTransfer } from "./historyTransfer";
import { startProcessServices } from "./processServices";
import { createServiceRunner, service } from "./serviceRunner";
import {
  hydrateAccount,
  startForegroundChecks,
  startMessaging,
  startPushServices,
  startUpkeep,
  translatePreviews,
} from "./userServices";

/**
 * Together with the chat store, these are the stores that presentServices reads. A store read
 * there but not followed would change without causing a new pass.
 */
const FOLLOWED = [useAuthStore, useAccountPinStore, useBootstrapStore, useLanguageStore, useDeviceLinkStore];

/** Starts everything that runs for as long as the app does, and gives the function that stops it. */
export function startAppServices(): Stop {
  const services = createServiceRunner();
  let isStopped = false;
  let isUpdateDue = false;
  let isLaunch = true;

  function handleLaunchPress(): void {
    // Only the first user to appear gets the notification that opened the app. Signing out and in
    // again starts this service anew, but `isLaunch` is false by then.
    if (isLaunch) bestEffort(applyInitialNotification(), "applyInitialNotification failed:");
    isLaunch = false;
  }

  function update(): void {
    // Cleared before the run: a service that changes a store while starting must be able to queue
    // another pass, or its change would go unnoticed.
    isUpdateDue = false;
    // A pass queued just before the stop still runs after it, and without this check would start
    // the services again.
    if (!isStopped) services.run(presentServices(handleLaunchPress));
  }

  /** Whoever changes one store may go on to change others. */
  function updateSoon(): void {
    // Three store changes in one synchronous stretch queue one microtask, and the pass sees the
    // result of all three.
    if (!isUpdateDue) queueMicrotask(update);
    isUpdateDue = true;
  }

  const stopFollowing = stopAll([
    ...FOLLOWED.map((store) => store.subscribe(updateSoon)),
    // Every message changes this store, and the services only ask it whether this device has the keys.
    useChatStore.subscribe(({ e2eeState }, before) => {
      if (e2eeState !== before.e2eeState) updateSoon();
    }),
  ]);
  // The first pass is made directly, without waiting for a store to change.
  update();
  return () => {
    isStopped = true;
    stopFollowing();
    services.stop();
  };
}

/** In the order in which they start. What follows `user` starts anew after a profile edit, and the rest runs on. */
function presentServices(handleLaunchPress: () => void) {
  const { user, deviceRole, linked, pinSetupPostponed } = useAuthStore.getState();
  // Foreground checks wait only while the phase is "running". The history transfer also waits
  // while it is "failed", as the overlay still covers the screen then.
  const bootstrap = useBootstrapStore.getState();
  const pinState = useAccountPinStore.getState().state;
  const language = useLanguageStore.getState().resolved;
  const hasKeys = useChatStore.getState().e2eeState === "this-device";
  const isLinking = useDeviceLinkStore.getState().phoneStage.kind !== "idle";

  const userId = user?.id;
  const isPending = deviceRole === "pending";
  // A pending device has a user but is not in: hydration, updates and push services are listed for
  // it, while messaging and upkeep are not.
  const isIn = user !== null && !isPending;
  // A required PIN setup holds back the last four services of the list; messaging goes on
  // regardless.
  const isInMain = isIn && pinSetupStage(user, deviceRole, pinState, pinSetupPostponed) !== "required";

  // An entry whose condition fails stays in the array as a falsy value, so each service keeps its
  // position. The values after the function are those whose change starts the service anew.
  return [
    service(() => bestEffort(syncLangpack(language)), language),
    service(startProcessServices),
    userId && service(useSignUpDraftStore.getState().clear, userId),
    user && service(() => hydrateAccount(user.id, isPending), user, isPending),
    service(() => setAnalyticsUser(userId ?? null), userId),
    userId && service(() => startUpdates(userId, isPending), userId, isPending),
    isIn && service(startMessaging, userId),
    isIn && service(() => bestEffort(translatePreviews(), "[chat] превью не переведены:"), userId, language),
    isIn && bootstrap.phase !== "running" && service(startForegroundChecks, userId),
    user && service(startPushServices, user, isPending),
    isIn && service(() => startUpkeep(user.id), user),
    userId && service(handleLaunchPress, userId),
    isInMain && service(refreshPrimarySwitch, userId),
    isInMain && deviceRole === "primary" && service(() => bestEffort(loadPinOffer()), userId),
    isInMain && hasKeys && !isBootstrapBusy(bootstrap) && service(() => startHistoryTransfer(linked), userId),
    isInMain && hasKeys && !isLinking && service(sendOwedHistory, userId),
  ];
}
