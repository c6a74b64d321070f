/*
 * Runs the login screen on a simulated phone with scripted answers, and checks both what the user
 * sees and what reaches the server. The cases cover input, refusals, blocked accounts, the way
 * into recovery, and features switched off while the app is in the background. Two checks stand
 * outside the group, because one must script the health check before the screen is shown and the
 * other needs no screen at all.
 */
import { act, fireEvent, screen, waitFor } from "@testing-library/react";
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
import { formatPingError } from "./useBackendCheck";

describe("the login screen", () => {
  let phone: AuthPhone;
  beforeEach(async () => {
    phone = await authPhone();
    await phone.show();
  });

  // The answer is queued before the press, since the request goes out with it. A promise in its
  // place keeps the request open for as long as the test needs.
  function signIn(answer: ScriptedAnswer | Promise<ScriptedAnswer>, login = "anna") {
    phone.server.on("auth.signIn", answer);
    fill({ Логин: login, Пароль: "secret" });
    press("Войти");
  }

  it("asks for both fields at once, then sends the login trimmed and the password as typed", async () => {
    phone.server.on("auth.signIn", AUTHORIZED);
    // A login of blanks counts as empty, and the password has not been touched, hence two
    // messages.
    fill({ Логин: "  " });
    press("Войти");
    expect(screen.getAllByText("Заполните поле")).toHaveLength(2);

    // Blanks are a valid password and must arrive unchanged, while the login loses its outer
    // spaces.
    fill({ Логин: " anna ", Пароль: "  " });
    pressEnter("Пароль");
    await phone.signsIn();
    expect(phone.sent("auth.signIn")).toEqual([
      { login: "anna", password: "  ", deviceId: expect.any(String) },
    ]);
  });

  it("holds the providers and both forms while one request runs, and keeps what was typed", async () => {
    const answer = later<ScriptedAnswer>();
    signIn(answer.promise);
    // Enter goes past the disabled button, so the handler itself has to refuse a second request;
    // the count below stays at one.
    pressEnter("Пароль");
    expect(button("Войти через Google").disabled).toBe(true);
    // The other tab shares the busy flag, and going there removes the sign-in form, so the
    // password found later proves that its state is held above it.
    fireEvent.click(screen.getByRole("tab", { name: "Регистрация" }));
    expect(button("Продолжить").disabled).toBe(true);

    answer.resolve({ status: 401, data: {} });
    expect(await phone.answerAlert()).toEqual(["Ошибка входа", "Неверный логин или пароль"]);
    expect(phone.sent("auth.signIn")).toHaveLength(1);
    fireEvent.click(screen.getByRole("tab", { name: "Вход" }));
    expect(field("Пароль").value).toBe("secret");
    await waitFor(() => expect(button("Войти").disabled).toBe(false));
  });

  // A wait of 0 is no usable time and is shown as 60 seconds, while 7 is shown as given. An answer
  // of an unknown type asks for an update of the app.
  it.each<[ScriptedAnswer, string, string]>([
    ["network", "Ошибка входа", "Нет связи с сервером"],
    [{ status: 502, data: "Bad Gateway" }, "Ошибка входа", "Что-то пошло не так"],
    [refusal(429, "FLOOD_WAIT", { retryAfter: 0 }), "Слишком много попыток", "Подождите 60 сек."],
    [refusal(429, "PRIMARY_SWITCH_LIMIT_EXCEEDED", { retryAfter: 7 }), "Ошибка входа", "Подождите 7 сек."],
    [ok({ type: "auth.fromTheFuture" }), "Ошибка входа", "Обновите приложение"],
  ])("explains the answer %j", async (answer, title, message) => {
    signIn(answer);
    expect(await phone.answerAlert()).toEqual([title, expect.stringContaining(message)]);
  });

  it("leads from a revoked password to its recovery", async () => {
    // The space before the address must be gone when the recovery screen takes it over.
    signIn(refusal(403, "PASSWORD_REVOKED"), " anna@zuna.test");
    await phone.answerAlert("Не получается войти?");
    expect(field("Email аккаунта").value).toBe("anna@zuna.test");
  });

  // The day and the time are left open in the pattern because they depend on the time zone of the
  // machine.
  it.each([
    [undefined, "—"],
    ["2999-03-05T12:00:00Z", /^До \d марта 2999, \d\d:\d\d$/],
    ["soon", "До"],
  ])("shows a block until %s, and returns to the same login screen", async (blockedUntil, term) => {
    signIn(refusal(403, "USER_BLOCKED", { reason: "Спам", blockedUntil }));
    await screen.findByText("Спам");
    screen.getByText(term);
    press("Назад");
    // A second "Login" in the stack would mean that a new screen was opened instead of going back.
    expect(phone.stack()).toEqual(["Login"]);
  });

  it("offers recovery only to somebody whom another phone has pushed out", () => {
    const offer = () => screen.queryByText("Это были не вы? Восстановить доступ");
    expect(offer()).toBeNull();
    // The store is changed from outside React, so `act` is needed for the render to be done before
    // the next check.
    act(() => phone.useAuthStore.setState({ sessionEndReason: "superseded" }));
    expect(offer()).not.toBeNull();
  });

  it("drops the sign-up and a provider that the server has switched off meanwhile", async () => {
    // The first request for the configuration has to be over, or it could take the answer meant
    // for the return from the background.
    await waitFor(() => expect(phone.sent("help.getAppConfig")).toHaveLength(1));
    fireEvent.click(screen.getByRole("tab", { name: "Регистрация" }));
    phone.testPlatform.appState.set("background");
    phone.server.on("help.getAppConfig", ok({ config: { features: { signUp: false, vkSignIn: false } } }));
    phone.testPlatform.appState.set("active");

    await screen.findByLabelText("Логин");
    // With the sign-up gone there is nothing to choose between, so the tabs disappear altogether.
    expect(screen.queryByRole("tab")).toBeNull();
    const providers = screen.getAllByRole("button", { name: /^Войти через/ });
    expect(providers.map((provider) => provider.getAttribute("aria-label"))).toEqual([
      "Войти через Яндекс",
      "Войти через Google",
    ]);
  });
});

it("says so when the server fails its health check", async () => {
  const phone = await authPhone();
  // Only the health check fails; other requests succeed, so the alert can have no other cause.
  phone.testPlatform.http.answer(({ path }) =>
    path === "/api/health" ? { status: 500, data: "down" } : ok(),
  );
  await phone.show();
  expect(await phone.answerAlert()).toEqual(["Бэкенд недоступен", expect.stringMatching(/HTTP 500\ndown$/)]);
});

// An object is written as JSON, while status 0 and null data add no line. A thrown text has none
// of these facts and is shown itself.
it.each([
  [
    { message: "failed", code: "E", response: { status: 502, data: { a: 1 } } },
    'failed\nКод: E\nHTTP 502\n{"a":1}',
  ],
  [{ message: "offline", response: { status: 0, data: null } }, "offline"],
  ["thrown text", "thrown text"],
])("describes the failed health check %j", (error, text) => {
  expect(formatPingError(error)).toBe(text);
});
