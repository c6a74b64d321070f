import { reportEvent } from "../internal/notifications/events";
import { inMemory } from "../internal/notifications/memoryTray";
import { pressActionOf, pressEvent, type ShownNotification } from "../internal/notifications/records";

/** As on a device, a press removes the notification unless it asks to stay. */
function takePressed(id: string): ShownNotification {
  const notification = inMemory.shown.get(id);
  if (!notification) throw new Error(`no notification "${id}" is shown`);
  if (notification.android.autoCancel !== false) inMemory.shown.delete(id);
  return notification;
}

export const notificationControls = {
  /** In Node only: a browser shows real ones. It is also where `permission` and `categories` are. */
  notifications: Object.assign(inMemory, {
    /** Settles as the app's handler does. */
    press: (id: string, actionId?: string) => reportEvent(pressEvent(takePressed(id), actionId)),
    /** Makes that press the one that started the app. */
    launch(id: string, actionId?: string): void {
      const notification = takePressed(id);
      inMemory.launchedBy = { notification, pressAction: { id: pressActionOf(notification, actionId).id } };
    },
  }),
};

export function resetNotifications(): void {
  inMemory.shown.clear();
  Object.assign(inMemory, { launchedBy: null, permission: "authorized", categories: [] });
}
