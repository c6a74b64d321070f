import { SIGN_IN_LIFE_MS } from "../../src/wire/constants";
import type { Backend, Caller } from "../backend";
import type { Guards } from "../settings";
import type { Account, Session } from "../state/account";
import { type RefusalCode, refuse } from "./refusal";
import { DAY_MS, findUnexpired, HOUR_MS, MINUTE_MS, secondsUntil } from "./time";

interface FloodRule {
  /** 0: no limit. */
  limit: number;
  windowMs: number;
  code: RefusalCode;
}

const upTo = (limit: number, windowMs: number, code: RefusalCode = "FLOOD_WAIT") => ({
  limit,
  windowMs,
  code,
});

/** This is all that may be tried only so often. The figures are settings, because tests do without them. */
const RULES = {
  password: (guards) => upTo(guards.passwordTries, 15 * MINUTE_MS),
  mailedCode: (guards) => upTo(guards.codesPerDay, DAY_MS, "EMAIL_CODE_LIMIT_EXCEEDED"),
  recovery: (guards) => upTo(guards.recoveriesPerDay, DAY_MS, "PASSWORD_RECOVERY_LIMIT_EXCEEDED"),
  switch: (guards) => upTo(guards.switchesPerDay, DAY_MS, "PRIMARY_SWITCH_LIMIT_EXCEEDED"),
  deviceChange: (guards) => upTo(guards.deviceChangesPerDay, DAY_MS),
  switchCode: (guards) => upTo(guards.switchCodesPerDay, DAY_MS, "PHONE_CODE_LIMIT_EXCEEDED"),
  phoneNumber: (guards) => upTo(guards.phoneNumbersPerDay, DAY_MS, "PHONE_CODE_LIMIT_EXCEEDED"),
  phoneCheck: (guards) => upTo(1, guards.codeResendWaitMs),
  news: (guards) => upTo(guards.newsPerDay, DAY_MS),
  message: (guards) => upTo(guards.messagesPerHour, HOUR_MS),
  change: (guards) => upTo(guards.changesPerHour, HOUR_MS),
  unreadKey: (guards) => upTo(guards.unreadKeys, SIGN_IN_LIFE_MS),
  groupSession: (guards) => upTo(guards.groupSessionsPerDay, DAY_MS),
  strangerNotice: (guards) => upTo(guards.strangerNoticesPerHour, HOUR_MS),
  report: (guards) => upTo(guards.reportsPerDay, DAY_MS, "REPORT_LIMIT_EXCEEDED"),
  keys: (guards) => upTo(guards.keyPublicationsPerHour, HOUR_MS),
  roomEntry: (guards) => upTo(guards.roomEntriesPerMinute, MINUTE_MS),
  callRing: (guards) => upTo(guards.callRingsPerFiveMinutes, 5 * MINUTE_MS),
  groupCallRing: (guards) => upTo(guards.groupCallRingsPerFiveMinutes, 5 * MINUTE_MS),
} satisfies Record<string, (guards: Guards) => FloodRule>;

type Purpose = keyof typeof RULES;

/** Counts one more try of `whose`, or refuses it until the window that the first one opened is over. */
export function countTry(backend: Backend, purpose: Purpose, whose: string, tries = 1): void {
  const retryAfter = takeTry(backend, purpose, whose, tries);
  if (retryAfter === 0) return;
  const { code } = RULES[purpose](backend.guards);
  refuse(code, code === "PHONE_CODE_LIMIT_EXCEEDED" ? { retryAfter, window: "day" } : { retryAfter });
}

/** Counts the tries, or gives the seconds for which there are not as many left. */
function takeTry({ state, guards, now }: Backend, purpose: Purpose, whose: string, tries = 1): number {
  const { limit, windowMs } = RULES[purpose](guards);
  if (limit === 0) return 0;
  const key = `${purpose}:${whose}`;
  const expiresAt = now() + windowMs;
  const window = findUnexpired(state.floodWindows, key, now(), expiresAt) ?? { tries: 0, expiresAt };
  if (window.tries + tries > limit) return secondsUntil(window.expiresAt, now());
  window.tries += tries;
  state.floodWindows.set(key, window);
  return 0;
}

/** For what goes on without a word when there is no try left. */
export const hasTryLeft = (backend: Backend, purpose: Purpose, whose: string): boolean =>
  takeTry(backend, purpose, whose) === 0;

/** The phone has a count of its own: a thief with a tablet could use up a common one, and the owner could undo nothing. */
export const newsCountOf = ({ id }: Account, { role }: Session): string => `${id}:${role}`;

/**
 * Must be called before the caller changes what others are told of, since each change is written into their logs. In a
 * loop it would push all other news out of them. What ends something needs no count: it was counted when it began.
 */
export const countNews = ({ backend, account, session }: Caller, changes = 1): void =>
  countTry(backend, "news", newsCountOf(account, session), changes);

/** For what counts only until it has been dealt with. */
export function giveTryBack({ state }: Backend, purpose: Purpose, whose: string): void {
  const key = `${purpose}:${whose}`;
  const window = state.floodWindows.get(key);
  if (!window) return;
  window.tries -= 1;
  if (window.tries === 0) state.floodWindows.delete(key);
}

/** Each device has its own count: a thief's phone that waits must not use up what the owner's new one needs. */
export const countDeviceChange = ({ backend, account, device }: Caller): void =>
  countTry(backend, "deviceChange", `${account.id}:${device.id}`);

export function forgetTries({ state }: Backend, purpose: Purpose, whose: string): void {
  state.floodWindows.delete(`${purpose}:${whose}`);
}
