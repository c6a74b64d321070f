import { Notifications } from "../../platform/notifications";
import type { ClearOptions } from "../../session/ports";
import { useCallHistoryStore } from "./callHistoryStore";
import { useCallStore } from "./callStore";
import { startCallWork } from "./callWork";

/** After a sign-out nothing of the account runs or rings, and no notification shows its messages to the next user. */
export function leaveAccountCalls(options: ClearOptions): Promise<void> {
  const calls = useCallStore.getState();
  calls.setIncomingCall(null);
  calls.setIncomingGroupCall(null);
  calls.requestEndActiveCall();
  startCallWork(cancelNotifications(), "[notif] не удалось снять уведомления при выходе:");
  return useCallHistoryStore.getState().clear(options);
}

async function cancelNotifications(): Promise<void> {
  const shown = await Notifications.getDisplayed();
  await Promise.all(shown.map(({ id }) => id && Notifications.cancel(id)));
}
