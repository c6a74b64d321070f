import type { NotificationEvent, ShownNotification } from "./records";

/** Whoever shows or lists notifications holds this lock meanwhile. */
export const TRAY_LOCK = "notifications";

/** The browser keeps this with a notification, so it outlives both the page and the worker. */
export interface Attached {
  profile: string;
  /** The address at which the profile is opened. */
  pageUrl: string;
  notification: ShownNotification;
  removeAt?: number;
}

/** From the worker to the page, with a port for the answer that the app runs there. */
export interface Report {
  profile: string;
  event: NotificationEvent;
}

/** From a page that starts to the worker, with a port for the answer: the press that opened it, or null. */
export interface LaunchQuestion {
  launchOf: string;
}
