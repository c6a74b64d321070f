import { bestEffort } from "../../foundation/async/bestEffort";
import { stopAll } from "../../foundation/async/stop";
import { flushDiagLog } from "../../foundation/diagnostics/diagLog";
import { onLeaving } from "../../foundation/inSight";
import { isRecord } from "../../foundation/json";
import { Notifications } from "../../platform/notifications";
import { Messaging } from "../../platform/push";
import { isWindowInUse } from "../../platform/windowInUse";
import { loadHmsPush } from "../../session/push/hms";
import { setupIosNotificationCategories } from "../permissions";
import { handleNotifeeEvent } from "../presses";
import { takeLeftToHub } from "./broughtByHub";
import { handleRemoteMessage, withSessionLoaded } from "./dispatch";
import type { PushPayload } from "./payload";
import { ringOutOfSight } from "./ringOutOfSight";

const warnAs = (warning: string) => (error: unknown) => console.warn(warning, error);
const warnOfPress = warnAs("[notif] нажатие не обработано:");

/** These live as long as the process, and are in place before anything is drawn: a push may be all that it runs for. */
export function setUpPushHandlers(): void {
  setupBackgroundHandler();
  setupNotifeeBackgroundHandler();
  setupHmsHandlers();
  setupIosNotificationCategories();
}

export function setupBackgroundHandler(): void {
  Messaging.setBackgroundMessageHandler(({ data }) =>
    handleRemoteMessage(data, true).catch(warnAs("FCM background handler failed:")).finally(flushDiagLog),
  );
}

export function setupNotifeeBackgroundHandler(): void {
  Notifications.onBackgroundEvent((event) =>
    withSessionLoaded(() => handleNotifeeEvent(event)).catch(warnOfPress),
  );
}

/** For as long as a user is signed in. */
export function setupForegroundHandler(): () => void {
  return stopAll([
    onLeaving(announceWhatWasInSight),
    () => void takeLeftToHub(),
    Messaging.onMessage(({ data }) =>
      handleRemoteMessage(data, !isWindowInUse()).catch(warnAs("[call] foreground handler failed:")),
    ),
    Notifications.onForegroundEvent((event) => handleNotifeeEvent(event).catch(warnOfPress)),
  ]);
}

function announceWhatWasInSight(): void {
  bestEffort(ringOutOfSight(), "[call] звонок не зазвенел после ухода с экрана:");
  for (const push of takeLeftToHub())
    bestEffort(handleRemoteMessage(push, true), "[call] пуш, оставленный хабу, не обработан:");
}

export function setupHmsHandlers(): () => void {
  const subscription = loadHmsPush()?.events?.onRemoteMessage?.(handleHmsForegroundMessage);
  return () => subscription?.remove();
}

export function handleHmsForegroundMessage(message: unknown): Promise<void> {
  return handleHmsMessage(message, false);
}

export function handleHmsHeadlessMessage(message: unknown): Promise<void> {
  return handleHmsMessage(message, true).finally(flushDiagLog);
}

async function handleHmsMessage(message: unknown, background: boolean): Promise<void> {
  try {
    await handleRemoteMessage(hmsPayloadOf(message), background);
  } catch (error) {
    console.warn("[call] HMS handler failed:", error);
  }
}

/** That service hands the map over in one of two places, and sometimes as JSON text. Throws for broken JSON. */
function hmsPayloadOf(message: unknown): PushPayload | undefined {
  if (!isRecord(message)) return undefined;
  const given = (isRecord(message.msg) ? message.msg.data : undefined) ?? message.data;
  const map: unknown = typeof given === "string" ? JSON.parse(given) : given;
  if (!isRecord(map)) return undefined;
  const plain = Object.entries(map).filter(
    ([, value]) => typeof value === "string" || typeof value === "number",
  );
  return Object.fromEntries(plain.map(([name, value]) => [name, String(value)]));
}
