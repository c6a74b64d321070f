/*
 * Checks the rules of the account recovery without a server: made-up errors and states go in, and
 * the text, step or problem chosen for them comes out. One test instead drives the shared draft
 * store through a sequence of changes, where each step builds on the draft that the one before has
 * left.
 */
import { expect, it } from "vitest";
import { checkNewPassword } from "./newPassword";
import { recoveryDraftFrom, useRecoveryDraftStore } from "./recoveryDraft";
import {
  recoveryEmailPrefill,
  recoveryErrorMessage,
  recoveryPinOutcome,
  recoveryPinView,
} from "./recoveryRules";

const failure = (error: string) => ({ status: 400, body: { error } });

it("a new code voids what was learnt with the old one, but not the chosen password", () => {
  const store = useRecoveryDraftStore.getState;
  const code = { authHash: "h", length: 6, timeout: 60, delivered: true };
  // The issue time of 0 lets the last check see that a refresh sets a new one.
  store().start(
    recoveryDraftFrom({ ...code, type: "any", emailPattern: "a***", hasPassword: true }, " a@b ", 0),
  );
  store().codeVerified("123456", { type: "accountPinSet", retryAt: "soon" });
  store().passwordChosen("new password");
  // This state names no time, so the pause learnt before must stay.
  store().pinStateChanged({ type: "accountPinSet" });
  expect(store().draft).toMatchObject({ emailShown: "a@b", code: "123456", pinRetryAt: "soon" });

  store().refreshed(30, false);
  expect(store().draft).toMatchObject({
    code: null,
    pinState: null,
    pinRetryAt: null,
    newPassword: "new password",
  });
  expect(store().draft?.codeIssuedAt).toBeGreaterThan(0);
});

it("only an e-mail address is carried over from the sign-in field", () => {
  expect([" a@b ", "+7900", "a@b@c", "a b@c"].map(recoveryEmailPrefill)).toEqual(["a@b", "", "", ""]);
});

// The failures name no wait, so the 60 seconds come from the default.
it.each([
  ["INPUT_INVALID", "email", "Ошибка", /^Введите email аккаунта/],
  ["INPUT_INVALID", "code", "Ошибка", /^(?!Введите email)/],
  ["FLOOD_WAIT", "code", "Слишком много запросов", /60 сек/],
  ["UNHEARD_OF", "password", "Ошибка", /^fallback$/],
] as const)("%s on the %s step is titled %s", (code, step, title, message) => {
  expect(recoveryErrorMessage(failure(code), "fallback", step)).toEqual({
    title,
    message: expect.stringMatching(message),
  });
});

it.each([
  ["ACCOUNT_PIN_RETRY_LATER", "pin"],
  ["CODE_ATTEMPTS_EXCEEDED", "newCode"],
  ["PASSWORD_TOO_LONG", "password"],
  ["ACCOUNT_PIN_NOT_SET", "pinGone"],
  ["CODE_INVALID", "other"],
])("%s on the PIN step leads to %s", (code, outcome) => {
  expect(recoveryPinOutcome(failure(code))).toBe(outcome);
});

it("asks to start over when the code expires before the PIN's pause does", () => {
  // The code is issued at 0 and the clock stands at 600,000 ms. A wait of 300 s ends at 900,000
  // ms, the very moment the code expires, which already counts as too late.
  const restartLine = (waitSeconds: number) => recoveryPinView(null, waitSeconds, 0, 600_000).restartLine;
  expect(restartLine(299)).toBeNull();
  expect(restartLine(300)).toContain("Начните восстановление после");
});

// Each "я" takes two bytes, so 36 make 72 and 37 make 74. Three emoji are only six UTF-16 units,
// and that is reported before the differing repeat. An empty repeat is compared, while undefined
// is not.
it.each([
  ["я".repeat(36), undefined, undefined],
  ["я".repeat(37), undefined, "tooLong"],
  ["😀😀😀", "other", "tooShort"],
  ["password", "", "mismatch"],
])("the new password %s, repeated as %j, has the problem %s", (password, repeat, problem) => {
  expect(checkNewPassword(password, repeat)).toBe(problem);
});
