// The service worker. A browser reports a press on a notification only here, so the worker passes it on to the
// page of the notification's profile, or opens that page. One worker serves all profiles, and it controls no page.

import { wait } from "../../clock";
import { toProfileName } from "../profile";
import type { Attached, LaunchQuestion, Report } from "./protocol";
import { type NotificationEvent, type NotificationLaunch, pressActionOf, pressEvent } from "./records";

interface Page {
  url: string;
  postMessage(report: Report, transfer: MessagePort[]): void;
  focus(): Promise<unknown>;
}

interface TrayEvent {
  notification: Notification;
  action: string;
  waitUntil(work: Promise<unknown>): void;
}

// The compiler cannot hold the types of a page and of a service worker in one project.
declare const self: {
  clients: {
    matchAll(options: { type: "window"; includeUncontrolled: true }): Promise<Page[]>;
    openWindow(url: string): Promise<unknown>;
  };
  skipWaiting(): Promise<void>;
  addEventListener(type: "install", listener: () => void): void;
  addEventListener(
    type: "notificationclick" | "notificationclose",
    listener: (event: TrayEvent) => void,
  ): void;
  addEventListener(type: "message", listener: (event: MessageEvent<LaunchQuestion>) => void): void;
};

/** A browser lets a press bring a page forward for a short while only: Firefox for a second. */
const ANSWER_WAIT_MS = 500;

/** A press waits here for the page that it opens. In the page's address any link could forge one. */
const launches = new Map<string, NotificationLaunch>();

function tell(page: Page, report: Report): Promise<Page> {
  const { port1, port2 } = new MessageChannel();
  page.postMessage(report, [port2]);
  return new Promise((answered) => {
    port1.onmessage = () => answered(page);
  });
}

/**
 * Gives the page that runs the app, which alone answers: others only say that it is open in another tab. Without an
 * answer it is the page that was in front last.
 */
async function report(profile: string, event: NotificationEvent): Promise<Page | undefined> {
  const all = await self.clients.matchAll({ type: "window", includeUncontrolled: true });
  const pages = all.filter(({ url }) => toProfileName(new URL(url).searchParams.get("profile")) === profile);
  if (pages.length === 0) return undefined;
  const answers = pages.map((page) => tell(page, { profile, event }));
  return Promise.race([...answers, wait(ANSWER_WAIT_MS).then(() => pages[0])]);
}

async function press({ notification: shown, action }: TrayEvent): Promise<void> {
  const { profile, pageUrl, notification }: Attached = shown.data;
  const { id, launchActivity } = pressActionOf(notification, action);
  const page = await report(profile, pressEvent(notification, action));
  if (notification.android.autoCancel !== false || !page) shown.close();
  if (!launchActivity) return;
  if (page) {
    await page.focus();
    return;
  }
  launches.set(profile, { notification, pressAction: { id } });
  await self.clients.openWindow(pageUrl);
}

self.addEventListener("install", () => void self.skipWaiting());

self.addEventListener("notificationclick", (event) => event.waitUntil(press(event)));

self.addEventListener("notificationclose", (event) => {
  const { profile, notification }: Attached = event.notification.data;
  event.waitUntil(report(profile, { type: "dismissed", detail: { notification } }));
});

self.addEventListener("message", ({ data, ports }) => {
  ports[0]?.postMessage(launches.get(data.launchOf) ?? null);
  launches.delete(data.launchOf);
});
