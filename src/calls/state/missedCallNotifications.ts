import { Notifications } from "../../platform/notifications";
import { startCallWork } from "./callWork";

export const missedCallNotificationId = (callId: string) => `missed-${callId}`;

export function dismissMissedCallNotifications(): void {
  startCallWork(cancelAll(), "[call] не удалось снять уведомления о пропущенных:");
}

async function cancelAll(): Promise<void> {
  const shown = await Notifications.getDisplayed();
  await Promise.all(
    shown.map(({ id, data }) => id && data.type === "missed_call" && Notifications.cancel(id)),
  );
}
