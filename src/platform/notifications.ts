import { whileAlive } from "./internal/lifetime";
import { addForegroundHandler, setBackgroundHandler } from "./internal/notifications/events";
import { inMemory } from "./internal/notifications/memoryTray";
import type { LocalNotification, NotificationEvent, PressAction } from "./internal/notifications/records";
import { openTray } from "./internal/notifications/tray";
import { uuid } from "./random";

export type { LocalNotification, NotificationEvent, PressAction };

/** The notifications of this profile. Those of other profiles in the same browser are out of its reach. */
export const Notifications = {
  /** Answers with the id; the same id replaces. Without the permission nothing shows, and nothing fails. */
  async display(notification: LocalNotification): Promise<string> {
    const id = notification.id ?? uuid();
    await whileAlive(() => openTray().show({ ...notification, id }));
    return id;
  },
  cancel: (id: string): Promise<void> => whileAlive(() => openTray().remove(id)),
  getDisplayed: (): Promise<LocalNotification[]> => openTray().list(),

  /** For events that come while the app is active. */
  onForegroundEvent: addForegroundHandler,
  /** For those that come in any other state; there is one such handler. */
  onBackgroundEvent: setBackgroundHandler,
  /** The press that started the app. */
  getInitial: () => openTray().launch(),

  /** A prompt that stays open for long counts as a refusal. */
  requestPermission: () => openTray().requestPermission(),
  /** For iOS only. */
  async setCategories(categories: unknown[]): Promise<void> {
    inMemory.categories = categories;
  },
  /** A browser has no such right to withhold, and no page on which to grant it. */
  canUseFullScreenIntent: async (): Promise<boolean> => true,
  openFullScreenIntentSettings: async (): Promise<void> => {},
};
