/*
 * Ties a missed call's notification to the call through its id, and withdraws those of type
 * "missed_call" together, as call work that `whenCallWorkDone` waits for.
 */
import { withdrawNotifications } from "../../notifications/withdraw";
import { startCallWork } from "./callWork";

export const missedCallNotificationId = (callId: string) => `missed-${callId}`;

export function dismissMissedCallNotifications(): void {
  const withdrawn = withdrawNotifications(({ type }) => type === "missed_call");
  startCallWork(withdrawn, "[call] не удалось снять уведомления о пропущенных:");
}
