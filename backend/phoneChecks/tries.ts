import {
  type LimitWindow,
  METHOD_ORDER,
  type PhoneMethod,
  type PhoneTier,
  type PhoneVerificationOption,
} from "../../src/wire/phoneCheck";
import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { findUnexpired, secondsUntil } from "../core/time";
import type { Account } from "../state/account";

/** Each of these counts holds for each method by itself. */
const FREE_TRIES = { day: 3, month: 6 };
const PACK_TRIES = 3;

/** The month comes first: when both are used up, its wait is the true one. */
const FREE_WINDOWS = ["month", "day"] as const;
type FreeWindow = (typeof FREE_WINDOWS)[number];

function endOf(window: FreeWindow, now: number): number {
  const date = new Date(now);
  const [year, month] = [date.getUTCFullYear(), date.getUTCMonth()];
  return window === "day" ? Date.UTC(year, month, date.getUTCDate() + 1) : Date.UTC(year, month + 1);
}

function freeCounter({ state, now }: Backend, account: Account, method: PhoneMethod, window: FreeWindow) {
  const key = `phoneTries:${account.id}:${method}:${window}`;
  const expiresAt = endOf(window, now());
  const tries = findUnexpired(state.floodWindows, key, now(), expiresAt)?.tries ?? 0;
  return {
    left: FREE_TRIES[window] - tries,
    retryAfter: secondsUntil(expiresAt, now()),
    spend: () => state.floodWindows.set(key, { tries: tries + 1, expiresAt }),
  };
}

export function triesLeft(
  backend: Backend,
  account: Account,
  method: PhoneMethod,
  tier: PhoneTier,
): PhoneVerificationOption["left"] {
  if (tier === "paid") return { pack: account.phonePack?.[method] ?? PACK_TRIES };
  const left = (window: FreeWindow) => freeCounter(backend, account, method, window).left;
  return { day: left("day"), month: left("month") };
}

const refuseAtLimit = (window: LimitWindow, retryAfter: number) =>
  refuse("PHONE_CODE_LIMIT_EXCEEDED", { window, retryAfter });

/** Refuses when no try is left. The try is spent only by the returned function, once the code has gone out. */
export function reserveTry(
  backend: Backend,
  account: Account,
  method: PhoneMethod,
  tier: PhoneTier,
): () => void {
  if (tier === "paid") return reservePaidTry(account, method);
  const counters = FREE_WINDOWS.map((window) => {
    const counter = freeCounter(backend, account, method, window);
    return counter.left > 0 ? counter : refuseAtLimit(window, counter.retryAfter);
  });
  return () => {
    for (const counter of counters) counter.spend();
  };
}

function reservePaidTry(account: Account, method: PhoneMethod): () => void {
  const pack = account.phonePack ?? refuse("PAYMENT_REQUIRED");
  if (pack[method] === 0) refuseAtLimit("pack", 0);
  return () => {
    pack[method]--;
    // A pack that is used up ends, so that another can be bought.
    if (METHOD_ORDER.every((each) => pack[each] === 0)) account.phonePack = undefined;
  };
}

export function addPhonePack(account: Account): void {
  const { incomingCall = 0, sms = 0 } = account.phonePack ?? {};
  account.phonePack = { incomingCall: incomingCall + PACK_TRIES, sms: sms + PACK_TRIES };
}
