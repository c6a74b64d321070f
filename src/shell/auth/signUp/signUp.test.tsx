/*
 * Runs the sign-up screens against a scripted server, from the form through the code to the
 * signed-in account. The first suite opens the registration tab before each test and then acts as
 * a user would, by label and button text. What counts is what the user sees, which route is
 * reached and which requests were sent. The tables at the end call the pure rules directly,
 * without any screen.
 */
import { act, cleanup, fireEvent, screen, waitFor } from "@testing-library/react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import {
  AUTHORIZED,
  type AuthPhone,
  authPhone,
  button,
  field,
  fill,
  giveConsents,
  press,
} from "../../../../tests/support/authScreens";
import { later, ok, refusal } from "../../../../tests/support/scriptedPhone";
import type { ScriptedAnswer } from "../../../platform/testing";
import { PROFILE_NAME_MAX_LENGTH } from "../../../wire/profile";
import { maskEmail, signUpErrors, trimDetails } from "./signUpRules";

const CODE = "Код подтверждения";
/**
 * The keys are the labels of the fields. The blanks around the first three must be trimmed away,
 * while the password reaches its 8 characters only with its 6 trailing blanks and must keep them.
 */
const DETAILS = { Имя: " Анна К ", Ник: " anna_k ", Email: " anna@zuna.test ", Пароль: "ab      " };

describe("signing up", () => {
  let phone: AuthPhone;
  beforeEach(async () => {
    phone = await authPhone();
    phone.testPlatform.build.set("TERMS_URL", "https://zuna.test/{lang}/terms");
    await phone.show();
    fireEvent.click(screen.getByRole("tab", { name: "Регистрация" }));
  });

  // Takes the form to the second step with a valid sign-up; the argument adds to or overrides the
  // server's answer, for instance the code's length or the wait before a resend.
  async function requestCode(sent: object = {}) {
    phone.server.on("auth.sendCode", ok({ authHash: "hash", delivered: true, ...sent }));
    fill(DETAILS);
    giveConsents();
    press("Продолжить");
    await phone.reaches("SignUpCode");
  }

  it("shows every problem at once, sends nothing, and takes each mark back as it is mended", async () => {
    press("Продолжить");
    expect(document.activeElement).toBe(field("Имя"));
    fill({ Имя: "Анна" });
    giveConsents();
    await waitFor(() => expect(screen.queryByText("Введите имя")).toBeNull());
    expect(screen.queryByText("Чтобы продолжить, отметьте оба пункта")).toBeNull();
    // The email was not mended, so its mark has to stay while those of the name and the consents
    // go.
    screen.getByText("Введите email");
    expect(phone.sent("auth.sendCode")).toEqual([]);
  });

  it("takes no name that the server would refuse after the code has been typed", () => {
    expect(field("Имя").maxLength).toBe(PROFILE_NAME_MAX_LENGTH);
  });

  it("does not take the reading of a document for a consent", () => {
    fill(DETAILS);
    fireEvent.click(screen.getByText("Условия пользования"));
    fireEvent.click(screen.getByText("Политикой конфиденциальности"));
    // Only the first press opened a page. The second opened none and ticked its box instead, which
    // is why the two boxes differ below.
    expect(phone.testPlatform.links.opened).toEqual(["https://zuna.test/ru/terms"]);
    const boxes = screen.getAllByRole("checkbox");
    expect(boxes.map((box) => box.getAttribute("aria-checked"))).toEqual(["false", "true"]);

    press("Продолжить");
    screen.getByText("Чтобы продолжить, отметьте оба пункта");
  });

  it("leaves alone somebody who has gone to the recovery before the code was sent", async () => {
    // The answer is held back so that the user can leave while the request is still under way.
    const answer = later<ScriptedAnswer>();
    phone.server.on("auth.sendCode", answer.promise);
    fill(DETAILS);
    giveConsents();
    press("Продолжить");
    fireEvent.click(screen.getByRole("tab", { name: "Вход" }));
    press("Не получается войти?");
    // The code arrives when the form is no longer focused, so requestCode returns before it stores
    // a draft or navigates.
    await act(async () => answer.resolve(ok({ authHash: "hash", delivered: true })));
    expect(phone.stack()).toEqual(["Login", "RecoveryEmail"]);
  });

  it("creates the account on the last digit, after a wrong code has been emptied", async () => {
    // The answers are used in order: the first code is refused, the second accepted.
    phone.server.on("auth.signUp", refusal(400, "CODE_INVALID", { attemptsLeft: 2 }), AUTHORIZED);
    await requestCode({ length: 4 });
    // No button is pressed after this: the fourth digit of a code of length 4 sends it.
    fill({ [CODE]: "0000" });
    expect(await phone.answerAlert()).toEqual(["Ошибка", "Неверный код. Осталось 2 попытки."]);
    await waitFor(() => expect(field(CODE).value).toBe(""));
    expect(await phone.shouldShowWelcome()).toBe(false);

    fill({ [CODE]: "1234" });
    await phone.signsIn();
    expect(await phone.shouldShowWelcome()).toBe(true);
    expect(phone.sent("auth.signUp").at(-1)).toEqual({
      authHash: "hash",
      code: "1234",
      displayName: "Анна К",
      userName: "anna_k",
      password: "ab      ",
      deviceId: expect.any(String),
      acceptTerms: true,
      acceptPersonalData: true,
    });
  });

  it("brings the page back, and does not blame the code, when the new session cannot be kept", async () => {
    phone.server.on("auth.signUp", AUTHORIZED);
    // The server accepts the sign-up here and only the storing of the session fails, so the alert
    // must speak of the sign-in and not of a wrong code.
    phone.useAuthStore.setState({ setAuth: () => Promise.reject(new Error("disk full")) });
    await requestCode();
    fill({ [CODE]: "123456" });
    expect(await phone.answerAlert()).toEqual(["Ошибка", "Ошибка входа"]);
    await waitFor(() => expect(field(CODE).value).toBe(""));
    button("Отмена");
  });

  it("sends an undelivered code again, once for a double press, and then makes the user wait", async () => {
    phone.server.on("auth.resendCode", refusal(429, "FLOOD_WAIT"), ok({ timeout: 900, delivered: true }));
    // With a timeout of 0 the resend button can be pressed at once.
    await requestCode({ timeout: 0, delivered: false });
    screen.getByText("Шаг 2 из 2 · код для a***@zuna.test создан");
    fill({ [CODE]: "12" });
    press("Отправить повторно");
    expect(await phone.answerAlert()).toEqual(["Слишком много запросов", expect.stringContaining("60 сек")]);

    await waitFor(() => expect(button("Отправить повторно").disabled).toBe(false));
    // Both presses come before any answer, so the second meets a request already under way.
    press("Отправить повторно");
    press("Отправить повторно");
    const wait = await screen.findByRole<HTMLButtonElement>("button", { name: /через \d{3} сек/ });
    expect(wait.disabled).toBe(true);
    expect(field(CODE).value).toBe("");
    screen.getByText(/введите код из письма/);
    // One request was the refused one and one came from the double press; a third would mean that
    // both presses got through.
    expect(phone.sent("auth.resendCode")).toHaveLength(2);
  });

  it("hears of a taken name before a code is mailed", async () => {
    phone.server.on("account.checkUsername", ok({ available: false }));
    fill(DETAILS);
    giveConsents();
    press("Продолжить");
    await screen.findByText("Этот ник уже занят");
    expect(phone.sent("auth.sendCode")).toEqual([]);
  });

  it("keeps the form, without the password, and the code when the page is loaded anew on the way to the mail app", async () => {
    await requestCode({ timeout: 40 });
    // Unmounting and showing again stands for the reload. The fields come back trimmed, because
    // the draft was stored from the trimmed details.
    cleanup();
    await phone.show();
    expect(Object.keys(DETAILS).map((label) => field(label).value)).toEqual([
      "Анна К",
      "anna_k",
      "anna@zuna.test",
      "",
    ]);
    expect(screen.getAllByRole("checkbox", { checked: true })).toHaveLength(2);

    phone.server.on("auth.signUp", AUTHORIZED);
    fill({ Пароль: DETAILS.Пароль });
    press("Продолжить");
    // The wait still runs from the first mailing, since the reused draft keeps its mailedAt and
    // timeout; 39 allows for a second that has passed meanwhile.
    await screen.findByRole("button", { name: /через (40|39) сек/ });
    fill({ [CODE]: "123456" });
    await phone.signsIn();
    expect(phone.sent("auth.signUp")).toMatchObject([{ authHash: "hash" }]);
    expect(phone.sent("auth.sendCode")).toHaveLength(1);
  });

  // These are the two conditions of waitingSignUp: the same address, and a code within its
  // lifetime. The second case moves the clock on by 15 minutes, or 900,000 ms.
  it.each([
    ["for another address", () => fill({ Email: "vera@zuna.test" })],
    ["once the first has expired", () => vi.setSystemTime(Date.now() + 15 * 60_000)],
  ])("mails another code %s", async (_, change) => {
    await requestCode();
    phone.testPlatform.back();
    change();
    press("Продолжить");
    await phone.reaches("SignUpCode");
    expect(phone.sent("auth.sendCode")).toHaveLength(2);
  });

  it("begins anew at the form when the server no longer knows the code", async () => {
    phone.server.on("auth.signUp", refusal(400, "AUTH_HASH_INVALID"));
    await requestCode();
    fill({ [CODE]: "123456" });
    expect(await phone.answerAlert()).toEqual(["Ошибка", "Сессия входа истекла. Начните заново."]);
    expect(phone.stack()).toEqual(["Login"]);
    press("Продолжить");
    await phone.reaches("SignUpCode");
    // The second request shows that the dead code was forgotten. Had the draft been kept, the same
    // address would have been given the unknown authHash again.
    expect(phone.sent("auth.sendCode")).toHaveLength(2);
  });

  it("cancels the code on the server and returns to the filled form", async () => {
    await requestCode();
    press("Отмена");
    expect(phone.stack()).toEqual(["Login"]);
    // The value still has its outer blanks, so this is the form as it was typed and not one
    // refilled from the trimmed draft.
    expect(field("Имя").value).toBe(DETAILS.Имя);
    await waitFor(() => expect(phone.sent("auth.cancelCode")).toEqual([{ authHash: "hash" }]));
  });
});

// Each row changes a valid set of details and names the fields that must then fail. An address
// without an at sign and a password of 100 characters both pass.
it.each([
  [{ displayName: "  " }, ["displayName"]],
  [{ userName: "anna" }, ["userName"]],
  [{ userName: "@anna_k" }, ["userName"]],
  [{ email: " ", password: "1234567" }, ["email", "password"]],
  [{ email: "no at sign", password: "x".repeat(100) }, []],
])("finds fault with %j in %j", (changes, faulty) => {
  // The valid password has exactly 8 characters, so the row with 7 tests the limit from just
  // below.
  const details = { displayName: "Anna", userName: "anna_k", email: "a@b", password: "12345678", ...changes };
  const errors = Object.entries(signUpErrors(trimDetails(details)));
  expect(errors.filter(([, error]) => error).map(([name]) => name)).toEqual(faulty);
});

// The second at sign cuts off the rest, so "c" is dropped. The emoji must stay whole although it
// takes two UTF-16 units, and an address with nothing after the at sign comes back unmasked.
it.each([
  ["a@b@c", "a***@b"],
  ["😀x@b", "😀***@b"],
  ["anna@", "anna@"],
])("masks the address %s as %s", (email, masked) => {
  expect(maskEmail(email)).toBe(masked);
});
