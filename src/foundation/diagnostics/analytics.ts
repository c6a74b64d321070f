/*
 * Passes events, screens, clicks and errors on to AppMetrica, but only after `initAnalytics` has
 * found a usable key; what comes earlier is dropped, not queued. Both kinds of error report go
 * through `handOver`, whose flag keeps a console error logged during a report from starting
 * another.
 */
import { AppMetrica } from "../../platform/analytics";
import { buildValue } from "../../platform/buildValues";
import { now } from "../../platform/clock";
import { toText } from "../toText";
import { createErrorThrottle } from "./errorThrottle";
import { warnUncaptured } from "./uncapturedWarning";

export type ClickKind = "pressable" | "touchable";

const PLACEHOLDER_KEY = "REPLACE_ME";

const mayReport = createErrorThrottle();
let active = false;
let currentScreen = "unknown";
/** A report that itself logs an error must not set off the next report. */
let reporting = false;

export function initAnalytics(): void {
  const apiKey = buildValue("APPMETRICA_API_KEY");
  if (!apiKey || apiKey === PLACEHOLDER_KEY) {
    warnUncaptured("[analytics] APPMETRICA_API_KEY не задан — AppMetrica не активирована");
    return;
  }
  AppMetrica.activate({ apiKey, logs: false });
  active = true;
}

export function setAnalyticsUser(userId: string | null): void {
  if (active) AppMetrica.setUserProfileID(userId);
}

export function trackEvent(name: string, attributes?: Record<string, unknown>): void {
  if (active) AppMetrica.reportEvent(name, attributes);
}

export function trackScreen(name: string): void {
  if (name === currentScreen) return;
  // Kept even while analytics is inactive, so that later clicks name the right screen.
  currentScreen = name;
  trackEvent("screen_view", { screen: name });
}

export function trackClick(kind: ClickKind, id?: string): void {
  trackEvent("ui_click", { screen: currentScreen, kind, ...(id ? { id } : {}) });
}

export function trackError(tag: string, message = "", error?: unknown): void {
  // `mayReport` must come last: it counts the error as reported when it says yes, so asking it for
  // a report that is then dropped would silence the next one.
  if (!active || reporting || !mayReport(tag, message, now())) return;
  // A thrown value that is no Error is left out, and only tag and message are sent.
  handOver(() => AppMetrica.reportError(tag, message, error instanceof Error ? error : undefined));
}

/** For what nobody caught. Never throttled. */
export function trackFatal(thrown: unknown, isFatal: boolean): void {
  if (!active || reporting) return;
  handOver(() =>
    thrown instanceof Error
      ? AppMetrica.reportUnhandledException(thrown)
      : AppMetrica.reportError(isFatal ? "fatal_non_error" : "error_non_error", toText(thrown)),
  );
}

function handOver(report: () => void): void {
  reporting = true;
  try {
    report();
  } catch (error) {
    // A plain `console.warn` would be copied into the diagnostics log.
    warnUncaptured("[analytics] report failed:", error);
  } finally {
    // Lowered after a failure too, or one failed report would block all later ones.
    reporting = false;
  }
}
