/*
 * Asks for the rights that notifications need and registers the iOS call buttons. The permission
 * request goes through the notification library on Android and through messaging on iOS, and both
 * answers come down to a yes or no.
 */
import { bestEffort } from "../foundation/async/bestEffort";
import { t } from "../foundation/i18n/translate";
import { serializePermissionRequest } from "../media/permissions";
import { os } from "../platform/device";
import { Notifications } from "../platform/notifications";
import { Messaging } from "../platform/push";
import { IOS_CALL_CATEGORY } from "./incomingCallNotification";

export async function requestNotificationPermission(): Promise<boolean> {
  const answer = await (os === "android"
    ? serializePermissionRequest(Notifications.requestPermission)
    : Messaging.requestPermission());
  // Provisional is the iOS grant under which notifications arrive quietly, and it counts as a yes.
  return answer === "authorized" || answer === "provisional";
}

/** A check that fails counts as a yes. */
export async function canShowFullScreenCall(): Promise<boolean> {
  if (os !== "android") return true;
  return Notifications.canUseFullScreenIntent().catch((error) => {
    console.warn("[call] не удалось проверить право на полноэкранный звонок:", error);
    return true;
  });
}

export function openFullScreenCallSettings(): Promise<void> {
  return Notifications.openFullScreenIntentSettings();
}

/** On iOS the buttons of a notification belong to its category, which has to be known beforehand. */
export function setupIosNotificationCategories(): void {
  if (os !== "ios") return;
  // These ids must stay the same as those of the Android buttons, because the press handler tells
  // accepting from declining by them. Only accepting brings the app to the front.
  const actions = [
    { id: "accept", title: t("call.accept"), foreground: true },
    { id: "reject", title: t("call.decline"), destructive: true },
  ];
  bestEffort(
    Notifications.setCategories([{ id: IOS_CALL_CATEGORY, actions }]),
    "[call] не удалось зарегистрировать iOS-категории:",
  );
}
