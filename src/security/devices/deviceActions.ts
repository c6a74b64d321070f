/*
 * Joins the devices API, the store and the dialogs. Both ways of ending sessions ask first, then
 * call the server, then read the list anew, so the screen follows the server's answer and not a
 * local guess.
 */
import { alertingFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { devicesApi } from "../../session/device/devicesApi";
import { confirmDestructive } from "../../uikit/modals/confirmDestructive";
import type { DeviceAuthorization } from "../../wire/account";
import { deviceActionLabel, deviceNameOf } from "./deviceRules";
import { useDevicesStore } from "./devicesStore";

/**
 * Silent spares only the loading flags: a failed read still goes through alertingFailure.
 */
export function loadDevices(options?: { silent: boolean }): Promise<void> {
  return alertingFailure(useDevicesStore.getState().refresh(options), t("devices.loadFailed"));
}

const reloadSilently = () => loadDevices({ silent: true });

export function confirmEndSession(device: DeviceAuthorization): void {
  const question = {
    title: t(device.role === "linked" ? "devices.unlinkConfirm" : "devices.terminateConfirm"),
    message: deviceNameOf(device),
    button: deviceActionLabel(device),
  };
  // A failed removal skips the reload, and the list stays as it was.
  confirmDestructive(question, () =>
    alertingFailure(devicesApi.remove(device.deviceId).then(reloadSilently), t("devices.terminateFailed")),
  );
}

export function confirmEndOtherSessions(): void {
  // An empty list passes this test too, so it also gets the notice instead of the question.
  if (useDevicesStore.getState().items.every(({ isCurrent }) => isCurrent)) {
    Alert.alert(t("devices.noOthersTitle"), t("devices.noOthersBody"));
    return;
  }
  const question = {
    title: t("devices.logoutEverywhereConfirm"),
    message: t("devices.logoutEverywhereBody"),
    button: t("devices.logoutEverywhere"),
  };
  confirmDestructive(question, () =>
    alertingFailure(devicesApi.revokeOthers().then(reloadSilently), t("devices.revokeOthersFailed")),
  );
}
