/*
 * Keeps notifications in a map instead of a system's tray; `inMemory` exposes that state, so
 * permission and launch can be set from outside.
 */
import type { NotificationLaunch, NotificationPermission, ShownNotification, Tray } from "./records";

interface TrayInMemory {
  shown: Map<string, ShownNotification>;
  launchedBy: NotificationLaunch | null;
  permission: NotificationPermission;
  categories: unknown[];
}

export const inMemory: TrayInMemory = {
  shown: new Map(),
  launchedBy: null,
  permission: "authorized",
  categories: [],
};

export const memoryTray: Tray = {
  async show(notification) {
    // When denied, it resolves without storing. A repeated id replaces the entry but keeps its
    // place in `list`.
    if (inMemory.permission !== "denied") inMemory.shown.set(notification.id, notification);
  },
  remove: async (id) => void inMemory.shown.delete(id),
  list: async () => [...inMemory.shown.values()],
  launch: async () => inMemory.launchedBy,
  requestPermission: async () => inMemory.permission,
};
