/*
 * Turns a pending primary switch into what a screen shows: whose turn it is, which confirmations
 * are offered, and the lines for device, time left and progress. Nothing is kept here. The results
 * follow from the arguments and the translations, and the two time functions take the server clock
 * unless they are given a time.
 */
import { t } from "../../foundation/i18n/translate";
import type { PrimarySwitchPending, PrimarySwitchState, SwitchDevice } from "../../wire/account";
import type { IsoTime } from "../../wire/records";
import { serverClock } from "../serverClock";

/** "waiting": this phone asked to become the primary one. "asked": another phone asks this one. */
export type SwitchView = { kind: "none" } | { kind: "waiting" | "asked"; pending: PrimarySwitchPending };

export interface WaitingLayout {
  mode: "moving" | "contested" | "timer";
  phone: boolean;
  pin: boolean;
  oldDevice: boolean;
  setupHint: boolean;
}

export function switchView(state: PrimarySwitchState | null): SwitchView {
  if (state?.type !== "primarySwitchPending") return { kind: "none" };
  return { kind: state.isNewDevice ? "waiting" : "asked", pending: state };
}

export function waitingLayout(pending: PrimarySwitchPending): WaitingLayout {
  // The old phone has been asked, and any other confirmation would leave the chats behind.
  if (pending.isHandedOver)
    return { mode: "moving", phone: false, pin: false, oldDevice: false, setupHint: false };
  const phone = pending.phoneMethods.length > 0;
  // A contested switch rules out the PIN even when one is available. If there is no phone method
  // either, setupHint becomes true.
  const pin = !pending.contested && pending.pinAvailable;
  return {
    mode: pending.contested ? "contested" : "timer",
    phone,
    pin,
    oldDevice: Boolean(pending.oldDevice),
    setupHint: !phone && !pin,
  };
}

export function contestedNotice(pending: PrimarySwitchPending): { title: string; text: string } | null {
  if (!pending.contested) return null;
  return { title: t("primarySwitch.contestedTitle"), text: t("primarySwitch.contestedText") };
}

export function deviceTitle(device: SwitchDevice | null): string {
  if (!device) return t("primarySwitch.unknownDevice");
  const platform = device.platform === "Ios" ? "iOS" : device.platform;
  return device.deviceName ? `${device.deviceName} · ${platform}` : platform;
}

export function timeLeftLine(until: IsoTime, now = serverClock.now()): string {
  // Whole minutes, rounded down: 3599 seconds give 59, and 3660 give 61, which is split into 1
  // hour and 1 minute. A date that does not parse gives NaN and is shown like a time that has
  // passed, as less than a minute.
  const left = Math.floor((Date.parse(until) - now) / 60_000);
  if (Number.isNaN(left) || left < 1) return t("primarySwitch.lessThanMinute");
  const hours = Math.floor(left / 60);
  const minutes = left % 60;
  return hours
    ? t("primarySwitch.hoursMinutes", { hours, minutes })
    : t("primarySwitch.minutes", { minutes });
}

/** From 0 to 1. */
export function waitProgress(start: IsoTime, end: IsoTime, now = serverClock.now()): number {
  const startAt = Date.parse(start);
  const length = Date.parse(end) - startAt;
  // A length of zero, below zero or NaN gives 0, so nothing is divided by it. From -10 s to 10 s,
  // a now of 0 gives 10 / 20 = 0.5. Before the start the result is held at 0, after the end at 1.
  return length > 0 ? Math.min(1, Math.max(0, (now - startAt) / length)) : 0;
}
