import { now, setTimer, wait } from "../../clock";
import { isChromium } from "../deviceFacts";
import { profile } from "../profile";
import { reportEvent } from "./events";
import { pictureAddress } from "./pictures";
import { type Attached, type LaunchQuestion, type Report, TRAY_LOCK } from "./protocol";
import { type NotificationLaunch, type ShownNotification, SILENT_CHANNEL_ID, type Tray } from "./records";
import { startRing, stopRing } from "./ring";
import workerUrl from "./worker?worker&url";

/** The browser's prompt can stay open for ever, and other prompts and the push registration wait behind it. */
const PROMPT_PATIENCE_MS = 10_000;
/** Chromium draws no more buttons. */
const MAX_ACTIONS = 2;

/** Tags belong to the origin, so without the profile one user's notification would replace another's. */
const tagOf = (id: string) => `${profile}:${id}`;
const attachedTo = (shown: Notification): Attached => shown.data;

/**
 * A removal must not overtake the showing that was asked for before it. The queue is one for all profiles, because
 * Chromium forgets a notification when anybody lists them while it is being shown.
 */
const inTurn = <T>(step: () => Promise<T>): Promise<T> => navigator.locks.request(TRAY_LOCK, step);

async function startWorker(): Promise<ServiceWorkerRegistration> {
  const scope = new URL("notifications/", new URL(workerUrl, location.href)).href;
  const registration = await navigator.serviceWorker.register(workerUrl, { type: "module", scope });
  const arriving = registration.installing ?? registration.waiting;
  while (arriving && !registration.active && arriving.state !== "redundant") {
    await new Promise((changed) => arriving.addEventListener("statechange", changed, { once: true }));
  }
  return registration;
}

function askForLaunch({ active }: ServiceWorkerRegistration): Promise<NotificationLaunch | null> {
  if (!active) return Promise.resolve(null);
  const { port1, port2 } = new MessageChannel();
  active.postMessage({ launchOf: profile } satisfies LaunchQuestion, [port2]);
  return new Promise((resolve) => {
    port1.onmessage = ({ data }) => resolve(data);
  });
}

async function optionsOf(attached: Attached) {
  const { id, body, android } = attached.notification;
  const silent = android.channelId === SILENT_CHANNEL_ID;
  const [icon, image] = await Promise.all([
    pictureAddress(android.largeIcon, android.circularLargeIcon),
    pictureAddress(android.style?.type === "bigPicture" ? android.style.picture : undefined),
  ]);
  const buttons = android.actions?.slice(0, MAX_ACTIONS) ?? [];
  return {
    tag: tagOf(id),
    data: attached,
    body,
    icon,
    image,
    silent,
    renotify: !silent && !android.onlyAlertOnce,
    requireInteraction: android.autoCancel === false,
    actions: buttons.map(({ title, pressAction }) => ({ title, action: pressAction.id })),
  };
}

function askAtNextPress(): void {
  const ask = () => {
    if (Notification.permission === "default") Notification.requestPermission().catch(warn);
  };
  window.addEventListener("click", ask, { capture: true, once: true });
}

/** Shows notifications through the service worker. The page itself rings, and removes them after their time. */
export function openBrowserTray(): Tray {
  const worker = startWorker();
  const launch = worker.then(askForLaunch).catch(() => null);
  const removals = new Map<string, () => void>();

  async function ownNotifications(): Promise<Notification[]> {
    const all = await (await worker).getNotifications();
    return all.filter(({ tag }) => tag.startsWith(tagOf("")));
  }

  function release(id: string): void {
    stopRing(id);
    removals.get(id)?.();
    removals.delete(id);
  }

  async function remove(id: string): Promise<void> {
    release(id);
    for (const shown of await (await worker).getNotifications({ tag: tagOf(id) })) shown.close();
  }

  function removeInTime({ notification: { id }, removeAt }: Attached): void {
    if (removeAt === undefined) return;
    const expire = () => inTurn(() => remove(id)).catch(warn);
    removals.set(id, setTimer(expire, Math.max(0, removeAt - now())));
  }

  async function show(notification: ShownNotification): Promise<void> {
    if (Notification.permission !== "granted") return;
    const { timeoutAfter, loopSound } = notification.android;
    const removeAt = timeoutAfter === undefined ? undefined : now() + timeoutAfter;
    const attached = { profile, pageUrl: location.href, notification, removeAt };
    await (await worker).showNotification(notification.title, await optionsOf(attached));
    release(notification.id);
    removeInTime(attached);
    if (loopSound) startRing(notification.id);
  }

  navigator.serviceWorker.onmessage = ({ data, ports }: MessageEvent<Report>) => {
    if (data.profile !== profile) return;
    ports[0]?.postMessage("heard");
    const { id, android } = data.event.detail.notification ?? {};
    if (id && (data.event.type === "dismissed" || android?.autoCancel !== false)) release(id);
    // Whoever presses a call has heard it.
    if (id) stopRing(id);
    reportEvent(data.event).catch(warn);
  };

  // The page before this one has left its notifications without their timers.
  inTurn(async () => (await ownNotifications()).map(attachedTo).forEach(removeInTime)).catch(warn);

  return {
    show: (notification) => inTurn(() => show(notification)),
    remove: (id) => inTurn(() => remove(id)),
    list: () => inTurn(async () => (await ownNotifications()).map((shown) => attachedTo(shown).notification)),
    launch: () => launch,
    async requestPermission() {
      const answer = await Promise.race([Notification.requestPermission(), wait(PROMPT_PATIENCE_MS)]);
      // Firefox and Safari ask only right after a press. In a Chromium the user has closed the question.
      if (answer === "default" && !isChromium()) askAtNextPress();
      return answer === "granted" ? "authorized" : "denied";
    },
  };
}

function warn(error: unknown): void {
  console.warn("[notifications] a step failed:", error);
}
