import type { Page } from "@playwright/test";
import { TRAY_LOCK } from "../../../src/platform/internal/notifications/protocol";
import { expect } from "../fixture";

// These read the browser's own list of notifications, and press inside the real service worker.
// Only the finger and the hiding of the page are played.

export interface ShownNotification {
  tag: string;
  title: string;
  body: string;
  image: string;
  actions: string[];
}

type FullNotification = Notification & { image: string; actions: { action: string; title: string }[] };

export function visibilityOf(page: Page) {
  const set = (state: string) => page.evaluate<void>(`testPlatform.appState.set("${state}")`);
  return { hide: () => set("background"), show: () => set("active") };
}

/** Those of every profile in the page's browser. */
export function shownNotifications(page: Page): Promise<ShownNotification[]> {
  return page.evaluate(async (lock) => {
    const [registration] = await navigator.serviceWorker.getRegistrations();
    const all = ((await navigator.locks.request(lock, () => registration?.getNotifications())) ??
      []) as FullNotification[];
    return all.map(({ tag, title, body, image, actions }) => ({
      tag,
      title,
      body,
      image,
      actions: actions.map((button) => button.title),
    }));
  }, TRAY_LOCK);
}

export async function dismissNotifications(page: Page): Promise<void> {
  await page.evaluate(async (lock) => {
    const [registration] = await navigator.serviceWorker.getRegistrations();
    const all = await navigator.locks.request(lock, () => registration?.getNotifications());
    for (const shown of all ?? []) shown.close();
  }, TRAY_LOCK);
}

export async function expectNotifications(
  page: Page,
  expected: Partial<Record<keyof ShownNotification, unknown>>[],
) {
  await expect.poll(() => shownNotifications(page), { timeout: 30_000 }).toMatchObject(expected);
}

/** Gives the address of the page that the worker brings forward or opens. A browser allows both only to a real finger. */
export async function pressNotification(
  page: Page,
  title: string,
  buttonTitle?: string,
): Promise<string | undefined> {
  const [worker] = page.context().serviceWorkers();
  if (!worker) throw new Error("no service worker runs");
  return worker.evaluate(
    async ([title, buttonTitle, lock]) => {
      // biome-ignore lint/suspicious/noExplicitAny: the compiler knows a page's globals only.
      const scope: any = self;
      let address: string | undefined;
      scope.WindowClient.prototype.focus = async function () {
        address = this.url;
      };
      scope.clients.openWindow = async (url: string) => {
        address = url;
      };

      const all: FullNotification[] = await navigator.locks.request(lock, () =>
        scope.registration.getNotifications(),
      );
      const notification = all.find((shown) => shown.title === title);
      const action = notification?.actions.find((button) => button.title === buttonTitle)?.action;
      if (!notification || (buttonTitle && !action)) throw new Error(`nothing to press in "${title}"`);
      const press = new scope.NotificationEvent("notificationclick", { notification, action });
      await new Promise((waitUntil) => scope.dispatchEvent(Object.assign(press, { waitUntil })));
      return address;
    },
    [title, buttonTitle, TRAY_LOCK] as const,
  );
}
