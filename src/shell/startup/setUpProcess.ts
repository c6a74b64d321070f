import { startCallScreenMode } from "../../calls/oneToOne/callScreenMode";
import { configureOlm } from "../../engine/e2ee/olm/olmBuild";
import { installAlertBackButton } from "../../foundation/alertBackButton";
import { initAnalytics } from "../../foundation/diagnostics/analytics";
import { initDiagLog } from "../../foundation/diagnostics/diagLog";
import { registerAllBundles } from "../../foundation/i18n/registerAllBundles";
import { installThemePatches } from "../../foundation/theme/installThemePatches";
import { handleLiveEvent } from "../../location/live/liveSharing";
import { registerLiveLocationHandler } from "../../location/live/locationBridge";
import { handleHmsHeadlessMessage, setUpPushHandlers } from "../../notifications/push/handlers";
import { olmBuild } from "../../platform/olm";
import { closeDialogs } from "../../platform/openWindows";
import { installSecureRandom } from "../../platform/random";
import { startDeviceLock } from "../../security/account/deviceLock";
import { installAuthHooks } from "../../session/account/authHooks";
import { onSignOut } from "../../session/account/stay";
import { hydrateLocale } from "../../session/language/langpack";
import { registerHmsBackgroundHandler } from "../../session/push/hms";
import { installApiInterceptors } from "../../session/transport/apiClient";
import { initDevicePerformance } from "../../uikit/device/devicePerformance";
import { wireSubsystems } from "./wiring";

/**
 * What every start does once, with or without a screen, and nothing undoes. The order is fixed. No step waits
 * for storage or the network, none needs a signed-in user, and an error in any of them ends the start.
 */
export function setUpProcess(): void {
  installSecureRandom();
  wireSubsystems();
  configureOlm(olmBuild);
  registerAllBundles();
  installAlertBackButton();

  installThemePatches();
  installApiInterceptors();
  startDeviceLock();
  installAuthHooks();
  // An alert belongs to no screen. It would ask the next user about the chats of the last.
  onSignOut(closeDialogs);
  startCallScreenMode();
  setUpPushHandlers();
  initAnalytics();
  initDevicePerformance();

  initDiagLog();
  registerBackgroundEntries();
}

function registerBackgroundEntries(): void {
  registerHmsBackgroundHandler(handleHmsHeadlessMessage);
  registerLiveLocationHandler(async (event) => {
    // No screen has read the language in a background start, and the handler may show a notification.
    await hydrateLocale();
    await handleLiveEvent(event);
  });
}
