/*
 * Runs the recovery screens against a scripted server and checks what the user sees, which
 * requests go out, where the navigation ends and what remains in the draft. The reach helpers
 * build on one another, from the address to the code, the password and the PIN, so a test starts
 * at the step it is about. Answers have to be scripted before the action that triggers the
 * request. The first group covers the whole flow, the second the PIN step.
 */
import { act, cleanup, screen, waitFor } from "@testing-library/react";
import { beforeEach, describe, expect, it } from "vitest";
import {
  AUTHORIZED,
  type AuthPhone,
  authPhone,
  button,
  field,
  fill,
  press,
  pressEnter,
} from "../../../../tests/support/authScreens";
import { later, ok, refusal } from "../../../../tests/support/scriptedPhone";
import type { ScriptedAnswer } from "../../../platform/testing";
import type { AccountPinState } from "../../../wire/records";

const CODE = "Код подтверждения";
const PIN = "PIN Zuna";
const SAVE = "Сохранить и войти";
const PASSWORD = "battery staple";
/**
 * The address pattern is masked and differs from the address typed in the tests, so the two can be
 * told apart in texts and requests.
 */
const CHALLENGE = { authHash: "hash", emailPattern: "a***@zuna.test", delivered: true, hasPassword: true };

let phone: AuthPhone;
beforeEach(async () => {
  phone = await authPhone();
  await phone.show();
});

/**
 * Reads the store anew on each call, so an assertion sees the draft as it is at that moment.
 */
const draft = () => phone.useRecoveryDraftStore.getState().draft;

/**
 * The address is typed with blanks around it, so the tests that later sign in with it also show
 * that it was trimmed.
 */
async function reachCode() {
  phone.server.on("auth.requestPasswordRecovery", ok(CHALLENGE));
  press("Не получается войти?");
  fill({ "Email аккаунта": " anna@zuna.test " });
  pressEnter("Email аккаунта");
  await phone.reaches("RecoveryCode");
}

/**
 * The answer is scripted first because typing the sixth digit is enough to send the code; no
 * button is pressed.
 */
async function reachPassword(pinState: AccountPinState = { type: "accountPinNone" }) {
  phone.server.on("auth.checkRecoveryPassword", ok(pinState));
  await reachCode();
  fill({ [CODE]: "123456" });
  await phone.reaches("RecoveryPassword");
}

/**
 * The repeat follows the password unless a test passes another one to provoke a mismatch.
 */
function choosePassword(password = PASSWORD, repeat = password) {
  fill({ Пароль: password, "Повторите пароль": repeat });
  press(SAVE);
}

async function reachPin(pinState: AccountPinState = { type: "accountPinSet" }) {
  await reachPassword(pinState);
  choosePassword();
  await phone.reaches("RecoveryPin");
}

/**
 * Several answers are used up in order, one for each request, so a refusal can be followed by a
 * success.
 */
function sendPin(...answers: ScriptedAnswer[]) {
  phone.server.on("auth.recoverPassword", ...answers);
  fill({ [PIN]: "2468" });
  press(SAVE);
}

describe("recovering a password", () => {
  it("signs in with a password that passes the checks, and then forgets the draft", async () => {
    phone.server.on("auth.recoverPassword", AUTHORIZED);
    await reachPassword();
    // Cyrillic letters take two bytes each in UTF-8, so these 37 characters make 74 bytes, and the
    // form refuses them as too long.
    choosePassword("я".repeat(37));
    screen.getByText("Пароль слишком длинный");
    choosePassword(PASSWORD, "battery stable");
    screen.getByText("Пароли не совпадают");
    expect(document.activeElement).toBe(field("Повторите пароль"));

    choosePassword();
    await phone.signsIn();
    // The draft is cleared only after the authorization has been applied, so it may outlive the
    // moment of signing in for a little while.
    await waitFor(() => expect(draft()).toBeNull());
    // Exactly one request is expected, which proves that the two passwords refused by the form
    // were not sent.
    expect(phone.sent("auth.recoverPassword")).toEqual([
      { authHash: "hash", code: "123456", newPassword: PASSWORD, deviceId: expect.any(String) },
    ]);
  });

  it("opens at once, with the address, for somebody who has signed out to recover the account", async () => {
    await act(async () => phone.useRequestedRecoveryStore.setState({ email: "anna@zuna.test" }));
    await phone.reaches("RecoveryEmail");
    expect(field("Email аккаунта").value).toBe("anna@zuna.test");
  });

  it("goes on at the code, without a new one, when the page is loaded anew on the way to the mail app", async () => {
    await reachCode();
    // Unmounting the screens and emptying the store imitates a page load: what brings the user
    // back to the code has to come from outside this store.
    cleanup();
    phone.useRecoveryDraftStore.setState({ draft: null });
    await phone.show();
    await phone.reaches("RecoveryCode");
    phone.server.on("auth.checkRecoveryPassword", ok({ type: "accountPinNone" }));
    fill({ [CODE]: "123456" });
    await phone.reaches("RecoveryPassword");
    // The check carries the hash of the first request, so the code already mailed is still the one
    // in use.
    expect(phone.sent("auth.checkRecoveryPassword")).toEqual([{ authHash: "hash", code: "123456" }]);

    // The first step back leads from the password to the code and the second to the login, where
    // no draft may be left.
    phone.testPlatform.back();
    phone.testPlatform.back();
    await waitFor(() => expect([phone.stack(), draft()]).toEqual([["Login"], null]));
  });

  it("starts at the code when the server demands a recovery", async () => {
    phone.server.on("auth.signIn", ok({ ...CHALLENGE, type: "auth.authorizationRecoveryRequired" }));
    fill({ Логин: "anna", Пароль: "secret" });
    press("Войти");
    await screen.findByText(/^Вход временно закрыт/);
    screen.getByText("Введите код из письма, отправленного на a***@zuna.test");
  });

  it("stays on the code after a wrong one, and leaves once the server has forgotten the recovery", async () => {
    // The first refusal leaves the user on the step with an emptied field; the second says that
    // the hash is unknown, which ends the recovery.
    const wrong = refusal(400, "CODE_INVALID", { attemptsLeft: 1 });
    phone.server.on("auth.checkRecoveryPassword", wrong, refusal(400, "AUTH_HASH_INVALID"));
    await reachCode();
    fill({ [CODE]: "000000" });
    await phone.answerAlert();
    await waitFor(() => expect(field(CODE).value).toBe(""));

    fill({ [CODE]: "111111" });
    await phone.answerAlert();
    expect([phone.stack(), draft()]).toEqual([["Login"], null]);
  });

  it("opens no further step for somebody who cancelled while the code was being checked", async () => {
    // The check is held open so that the cancel surely comes before its answer.
    const check = later<ScriptedAnswer>();
    phone.server.on("auth.checkRecoveryPassword", check.promise);
    await reachCode();
    fill({ [CODE]: "123456" });
    press("Отмена");
    await waitFor(() => expect(phone.sent("auth.cancelCode")).toEqual([{ authHash: "hash" }]));
    // The late success must neither open the password step nor bring a draft back.
    await act(async () => check.resolve(ok({ type: "accountPinNone" })));
    expect([phone.stack(), draft()]).toEqual([["Login"], null]);
  });

  it("signs in with the new password when the answer that it was set is lost", async () => {
    // The request fails without an answer, so the client cannot know whether the password was set,
    // and signing in with it settles the question.
    phone.server.on("auth.recoverPassword", "network");
    phone.server.on("auth.signIn", AUTHORIZED);
    await reachPassword();
    choosePassword();
    await phone.signsIn();
    // The login is the address the user typed, not the masked pattern from the server.
    expect(phone.sent("auth.signIn")).toMatchObject([{ login: "anna@zuna.test", password: PASSWORD }]);
  });

  it("asks for a PIN that was set after the code was accepted", async () => {
    // The PIN state was none when the code was accepted, so only this refusal can lead to the PIN
    // step.
    phone.server.on("auth.recoverPassword", refusal(403, "ACCOUNT_PIN_REQUIRED"));
    await reachPassword();
    choosePassword();
    await phone.reaches("RecoveryPin");
    sendPin(AUTHORIZED);
    await phone.signsIn();
    expect(phone.sent("auth.recoverPassword").at(-1)).toMatchObject({ newPassword: PASSWORD, pin: "2468" });
  });
});

describe("the PIN step of a recovery", () => {
  // Without retryAfter there is no pause; 120 seconds are shown as 2 minutes; 3600 seconds bring
  // the advice to start the recovery again later instead of a countdown.
  it.each([
    [undefined, undefined],
    [120, "Следующая попытка через 2 мин"],
    [3600, /^Начните восстановление после /],
  ])("empties a wrong PIN, and pauses for %s seconds", async (retryAfter, line) => {
    await reachPin();
    sendPin(refusal(403, "ACCOUNT_PIN_INVALID", { retryAfter }));
    await screen.findByText("Неверный PIN Zuna.");
    // The cells are locked exactly in the rows that expect a waiting line.
    expect(field(PIN)).toMatchObject({ value: "", readOnly: line !== undefined });
    if (line) screen.getByText(line);
    expect(phone.testPlatform.alerts.shown).toEqual([]);
  });

  it("keeps the password on the way to a new code, and forgets it on the way back", async () => {
    await reachPin();
    sendPin(refusal(400, "CODE_EXPIRED"));
    await phone.answerAlert();
    expect(phone.stack().at(-1)).toBe("RecoveryCode");
    // The expired code must be gone from the field, although the code screen stayed mounted below
    // the PIN step.
    expect(field(CODE).value).toBe("");

    fill({ [CODE]: "654321" });
    await phone.reaches("RecoveryPin");
    // The kept password lets the new code lead straight to the PIN.
    expect(phone.stack()).not.toContain("RecoveryPassword");
    // Going back with an accepted code in the draft is an ordinary departure, so this time the
    // password is dropped and the code stays.
    phone.testPlatform.back();
    expect(draft()).toMatchObject({ code: "654321", newPassword: null });
  });

  it("sends again without a PIN that no longer exists", async () => {
    await reachPin();
    sendPin(refusal(400, "ACCOUNT_PIN_NOT_SET"), AUTHORIZED);
    await phone.answerAlert();
    await phone.signsIn();
    // The second request is sent by closing the alert, with the same password and no pin property
    // at all.
    expect(phone.sent("auth.recoverPassword").at(-1)).not.toHaveProperty("pin");
  });

  it("returns to a password that the server refuses", async () => {
    await reachPin();
    sendPin(refusal(400, "PASSWORD_TOO_LONG"));
    expect(await phone.answerAlert()).toEqual(["Ошибка", "Пароль слишком длинный."]);
    expect(phone.stack().at(-1)).toBe("RecoveryPassword");
    // The password screen was still mounted below the PIN step, so its form kept the text for the
    // user to correct.
    expect(field("Пароль").value).toBe(PASSWORD);
  });

  // The date lies so far ahead that the reset is still pending whenever the tests run.
  const RESET_PENDING = { type: "accountPinResetPending", resetAt: "2999-03-05T12:00:00Z" } as const;

  it("schedules the reset of a forgotten PIN after asking, and ends the recovery", async () => {
    phone.server.on("auth.requestRecoveryPinReset", ok(RESET_PENDING));
    await reachPin();
    press("Забыли PIN?");
    await phone.answerAlert("Сбросить через 7 суток");
    // Only the day is left open: noon UTC on the 5th is already the 6th in the easternmost time
    // zones.
    expect((await phone.answerAlert())[0]).toMatch(/будет сброшен \d марта 2999/);
    expect(phone.sent("auth.requestRecoveryPinReset")).toEqual([{ authHash: "hash", code: "123456" }]);
    expect([phone.stack(), draft()]).toEqual([["Login"], null]);
  });

  it("still takes a whole PIN while its reset is pending, but offers no second reset", async () => {
    await reachPin(RESET_PENDING);
    screen.getByText(/отодвигает сброс/);
    expect(screen.queryByText("Забыли PIN?")).toBeNull();
    fill({ [PIN]: "246" });
    // Three digits are not a whole PIN, and the fourth enables the button.
    expect(button(SAVE).disabled).toBe(true);
    fill({ [PIN]: "2468" });
    expect(button(SAVE).disabled).toBe(false);
  });
});
