/*
 * Gets, deletes and listens with the push token of HMS through an optional Android plugin. A
 * plugin that is absent or fails to load is treated as having no abilities, and failures are
 * logged or returned as a reason instead of thrown. A token request races the plugin's events, its
 * direct answer and a timeout; the first outcome counts, and then everything is unsubscribed.
 */
import { errorMessageOf } from "../../foundation/errors/errorMessage";
import { isRecord } from "../../foundation/json";
import { toText } from "../../foundation/toText";
import { registerBackgroundTask } from "../../platform/backgroundTasks";
import { setTimer } from "../../platform/clock";
import { os } from "../../platform/device";
import { HmsAvailability, type HmsPlugin, loadHmsPlugin } from "../../platform/hmsPush";
import { failureReason, type TokenAttempt } from "./tokenAttempt";

const TOKEN_SCOPE = "HCM";
/** Without the HMS services on the phone, the plugin never answers at all. */
const TOKEN_TIMEOUT_MS = 10_000;
/**
 * Serves both as the type and as the list that the native answer is checked against at run time.
 */
const PUSH_SERVICES = ["BOTH", "HMS", "FCM", "NONE"] as const;

export type PushService = (typeof PUSH_SERVICES)[number];

export function loadHmsPush(): HmsPlugin | null {
  if (os !== "android") return null;
  try {
    // Loading may throw; null then makes callers go on as if there were no plugin.
    return loadHmsPlugin();
  } catch (error) {
    console.warn("[hms] SDK не загрузился:", error);
    return null;
  }
}

export async function getAvailablePushService(): Promise<PushService> {
  if (os !== "android") return "NONE";
  const availability = HmsAvailability.get();
  if (!availability?.getAvailablePushService) {
    console.warn("[hms] getAvailablePushService не зарегистрирован");
    return "NONE";
  }
  try {
    const answer = await availability.getAvailablePushService();
    // An unknown marker is logged and becomes "NONE", so `deleteHmsToken` leaves the plugin alone.
    const service = PUSH_SERVICES.find((known) => known === answer);
    if (!service) console.warn(`[hms] неизвестный маркер push-сервиса: ${answer}`);
    return service ?? "NONE";
  } catch (error) {
    console.warn("[hms] getAvailablePushService не удался:", error);
    return "NONE";
  }
}

function tokenFromEvent(event: unknown): string | null {
  // An empty string counts as no token.
  if (typeof event === "string") return event || null;
  return isRecord(event) ? toText(event.result ?? event.token ?? "") || null : null;
}

/** Versions of the plugin differ in whether the token comes as an event or as the result of the request. */
function requestHmsToken({ instanceId, events }: HmsPlugin): Promise<TokenAttempt> {
  if (!instanceId || !events) return Promise.resolve({ token: null, reason: "sdk-не-слинкован" });
  const stops: (() => void)[] = [];
  // A promise settles once, so whichever source calls `resolve` first wins and later calls change
  // nothing.
  const firstOutcome = new Promise<TokenAttempt>((resolve) => {
    const fail = (reason: string) => resolve({ token: null, reason });
    const take = (event: unknown) => {
      // Without a token nothing is resolved here, and the caller decides what null means. An event
      // then fails the attempt, but an empty `getToken` result leaves it open for the event or the
      // timeout.
      const token = tokenFromEvent(event);
      if (token) resolve({ token, reason: "ok" });
      return token;
    };
    const timeOut = () => fail(`таймаут ${TOKEN_TIMEOUT_MS}мс (нет HMS Core или Push Kit не включён)`);
    stops.push(setTimer(timeOut, TOKEN_TIMEOUT_MS));
    // Subscribing comes before the request, so that an event sent during `getToken` is not missed.
    const subscriptions = [
      events.onTokenReceived((event) => take(event) ?? fail("событие пришло без токена")),
      events.onTokenError((event) => fail(`ошибка HMS: ${JSON.stringify(event)}`)),
    ];
    stops.push(() => subscriptions.forEach((subscription) => subscription.remove()));
    try {
      // `Promise.resolve` accepts a plain value as well as a promise. A rejection is handled here,
      // and a synchronous throw by the `catch` below.
      Promise.resolve(instanceId.getToken(TOKEN_SCOPE)).then(take, (error) =>
        fail(`getToken отклонён: ${errorMessageOf(error)}`),
      );
    } catch (error) {
      fail(`getToken бросил: ${toText(error)}`);
    }
  });
  // Runs on every outcome, so neither the timer nor the two subscriptions outlive the request.
  return firstOutcome.finally(() => stops.forEach((stop) => stop()));
}

/** Whether the phone has an HMS application id shows if the service is missing or only misconfigured. */
async function aaidState({ instanceId }: HmsPlugin): Promise<string> {
  // The answer is only a word for the failure reason, so a missing method is reported and not
  // thrown.
  if (!instanceId?.getAAID) return "метода-нет";
  try {
    return tokenFromEvent(await instanceId.getAAID()) ? "есть" : "пусто";
  } catch (error) {
    return failureReason(error);
  }
}

export async function probeHmsToken(): Promise<TokenAttempt> {
  // An empty object stands in for a missing plugin, so both helpers report it in words: the reason
  // reads "sdk-не-слинкован aaid=метода-нет".
  const plugin = loadHmsPush() ?? {};
  const attempt = await requestHmsToken(plugin);
  if (attempt.token) return attempt;
  console.warn(`[hms] токен не получен: ${attempt.reason}`);
  return { token: null, reason: `${attempt.reason} aaid=${await aaidState(plugin)}` };
}

export async function getHmsToken(): Promise<string | null> {
  return (await probeHmsToken()).token;
}

export async function deleteHmsToken(): Promise<void> {
  const service = await getAvailablePushService();
  // Any other service returns before the plugin is loaded.
  if (service !== "HMS" && service !== "BOTH") return;
  try {
    // A missing plugin or `instanceId` ends the chain quietly, and a failed deletion is only
    // logged, so the caller can go on.
    await loadHmsPush()?.instanceId?.deleteToken(TOKEN_SCOPE);
  } catch (error) {
    console.warn("[hms] deleteToken failed:", error);
  }
}

export function registerHmsBackgroundHandler(handler: (message: unknown) => Promise<void>): void {
  const plugin = loadHmsPush();
  // The handler goes to one place only: the plugin if it can take one, otherwise a background task
  // under a fixed name.
  if (plugin?.setBackgroundMessageHandler) plugin.setBackgroundMessageHandler(handler);
  else registerBackgroundTask("HMSPushHeadlessTask", handler);
}
