import type { Backend } from "../backend";
import type { Guards } from "../settings";
import { type RefusalCode, refuse } from "./refusal";
import { DAY_MS, findUnexpired, MINUTE_MS, secondsUntil } from "./time";

interface FloodRule {
  /** 0: no limit. */
  limit: number;
  windowMs: number;
  code: RefusalCode;
}

const perDay = (limit: number, code: RefusalCode = "FLOOD_WAIT") => ({ limit, windowMs: DAY_MS, code });

/** This is all that may be tried only so often. The figures are settings, because tests do without them. */
const RULES = {
  password: ({ passwordTries }) => ({
    limit: passwordTries,
    windowMs: 15 * MINUTE_MS,
    code: "FLOOD_WAIT",
  }),
  mailedCode: ({ codesPerDay }) => perDay(codesPerDay, "EMAIL_CODE_LIMIT_EXCEEDED"),
  phoneCheck: ({ codeResendWaitMs }) => ({ limit: 1, windowMs: codeResendWaitMs, code: "FLOOD_WAIT" }),
  phoneNumber: ({ phoneNumbersPerDay }) => perDay(phoneNumbersPerDay),
  recovery: ({ recoveriesPerDay }) => perDay(recoveriesPerDay, "PASSWORD_RECOVERY_LIMIT_EXCEEDED"),
  switch: ({ switchesPerDay }) => perDay(switchesPerDay, "PRIMARY_SWITCH_LIMIT_EXCEEDED"),
  switchCode: ({ switchCodesPerDay }) => perDay(switchCodesPerDay),
  mood: ({ moodChangesPerMinute }) => ({
    limit: moodChangesPerMinute,
    windowMs: MINUTE_MS,
    code: "FLOOD_WAIT",
  }),
  report: ({ reportsPerDay }) => perDay(reportsPerDay, "REPORT_LIMIT_EXCEEDED"),
} satisfies Record<string, (guards: Guards) => FloodRule>;

type Purpose = keyof typeof RULES;

/** Counts one more try of `whose`, or refuses it until the window that the first one opened is over. */
export function countTry({ state, guards, now }: Backend, purpose: Purpose, whose: string): void {
  const { limit, windowMs, code } = RULES[purpose](guards);
  if (limit === 0) return;
  const key = `${purpose}:${whose}`;
  const window = findUnexpired(state.floodWindows, key, now()) ?? { tries: 0, expiresAt: now() + windowMs };
  if (window.tries >= limit) refuse(code, { retryAfter: secondsUntil(window.expiresAt, now()) });
  window.tries++;
  state.floodWindows.set(key, window);
}

export function forgetTries({ state }: Backend, purpose: Purpose, whose: string): void {
  state.floodWindows.delete(`${purpose}:${whose}`);
}
