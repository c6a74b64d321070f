/*
 * Drives three screens of the external sign-in against a simulated phone and a scripted server:
 * choosing a user name, confirming an existing account by mail, and waiting for the browser. A
 * test queues the server's answers, shows the screen, moves the clock by hand and then compares
 * what is on the screen with what was sent. Answers queued for one method are used in order, so
 * the order of arguments to `on` is part of the scenario. The fake clock has to be switched on
 * before the screen is shown, or the screen's first timers would run in real time.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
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

let phone: AuthPhone;
beforeEach(async () => {
  phone = await authPhone();
});
afterEach(() => vi.useRealTimers());

const stopClock = () => vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
/**
 * The async variant lets promise callbacks run between timers, and `act` flushes the renders they
 * cause, so `pass(0)` settles an answer without moving the clock.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

describe("choosing a user name", () => {
  const show = () => phone.show("ExternalUsername", { authHash: "hash", suggestedUserName: "anna_k" });
  const checked = () => phone.server.calls("account.checkUsername").map(({ params }) => params.userName);

  it("checks when the typing pauses and on leaving the field, but no name twice in a row", async () => {
    phone.server.on("account.checkUsername", ok({ available: true }));
    stopClock();
    await show();
    // Typing restarts the 400 ms pause: two waits of 399 ms send nothing, and the one millisecond
    // after them sends "anna_ka". The suggested "anna_k" is never asked about.
    await pass(399);
    fill({ Ник: "anna_ka" });
    await pass(399);
    expect(checked()).toEqual([]);
    await pass(1);
    screen.getByText("можно");
    // This name has already been answered, so leaving the field must not ask again and disable the
    // button that is about to be pressed.
    fireEvent.blur(field("Ник"));
    expect(button("Продолжить").disabled).toBe(false);

    // The trailing space is dropped before the check, and leaving the field asks without waiting
    // for the pause.
    fill({ Ник: "anna_kar " });
    fireEvent.blur(field("Ник"));
    await pass(0);
    expect(checked()).toEqual(["anna_ka", "anna_kar"]);
    // Long enough for the timer started by typing to fire, had leaving the field not cancelled it;
    // a third call would show up here.
    await pass(1000);
    expect(checked()).toHaveLength(2);
  });

  it.each(["anna_taken", "ann"])(
    "drops the late answer about an earlier name once %s is typed",
    async (name) => {
      // The request for "anna_k" gets the answer that is held back; a request for the next name
      // would get the second one.
      const slow = later<ScriptedAnswer>();
      phone.server.on("account.checkUsername", slow.promise, ok({ available: false }));
      stopClock();
      await show();
      await pass(400);
      screen.getByText("Проверяем…");
      fill({ Ник: name });
      await pass(400);
      // By now the newer name has replaced the check this answer belongs to, so the hook ignores
      // it and the button stays disabled.
      slow.resolve(ok({ available: true }));
      await pass(0);
      expect(screen.queryByText("можно")).toBeNull();
      expect(button("Продолжить").disabled).toBe(true);
    },
  );

  it("goes on after a failed check, once both consents are given", async () => {
    // A refused check ends as "idle", which must not block the button: the sign-up request itself
    // can still be tried.
    phone.server.on("account.checkUsername", refusal(400, "INPUT_INVALID"));
    phone.server.on("auth.signUpExternal", AUTHORIZED);
    stopClock();
    await show();
    await pass(400);
    vi.useRealTimers();
    press("Продолжить");
    // The press without consents only brings up this reminder. The single request expected at the
    // end shows that nothing was sent here.
    screen.getByText("Чтобы продолжить, отметьте оба пункта");

    giveConsents();
    press("Продолжить");
    await phone.signsIn();
    expect(await phone.shouldShowWelcome()).toBe(true);
    expect(phone.sent("auth.signUpExternal")).toMatchObject([{ authHash: "hash", userName: "anna_k" }]);
  });
});

describe("confirming an existing account by mail", () => {
  const CODE = "Код подтверждения";
  const ACCOUNT = {
    authHash: "hash",
    emailMask: "a***@zuna.test",
    accountUserName: "anna",
    delivered: false,
  };

  it("allows a resend only after the countdown, and keeps the typed digits", async () => {
    phone.server.on(
      "auth.resendExternalCode",
      refusal(429, "FLOOD_WAIT"),
      ok({ timeout: 30, delivered: true }),
    );
    stopClock();
    await phone.show("ExternalLinkOtp", ACCOUNT);
    fill({ [CODE]: "12" });
    // The first countdown lasts a minute: after 59 seconds one is left, and the next second frees
    // the button.
    await pass(59_000);
    expect(button("Отправить повторно через 1 сек").disabled).toBe(true);
    await pass(1000);
    press("Отправить повторно");
    await pass(0);
    // The refusal is given no waiting time above, so the 300 seconds are filled in on the client's
    // side.
    expect(phone.testPlatform.alerts.shown).toMatchObject([{ message: expect.stringContaining("300 сек") }]);

    press("Отправить повторно");
    await pass(0);
    // After an accepted resend the countdown starts from the server's `timeout` of 30, not from
    // the initial minute.
    button("Отправить повторно через 30 сек");
    screen.getByText("Нашли аккаунт @anna. Код из письма на a***@zuna.test действует 15 минут.");
    expect(field(CODE).value).toBe("12");
  });

  it("signs in without a welcome", async () => {
    phone.server.on("auth.confirmExternalEmail", AUTHORIZED);
    await phone.show("ExternalLinkOtp", ACCOUNT);
    // No button is pressed after the sixth digit, so filling the field has to submit the code by
    // itself.
    fill({ [CODE]: "123456" });
    await phone.signsIn();
    expect(await phone.shouldShowWelcome()).toBe(false);
  });
});

describe("signing in through the browser", () => {
  const SIGN_IN = { title: "Google", state: "s", authUrl: "https://id.test/", verifier: "v", deviceId: "d" };
  const polls = () => phone.server.calls("auth.getLoginTokenStatus").length;
  const returnWith = (query: string) => phone.testPlatform.links.open(`zuna://auth/google?${query}`);

  // The answers must be queued before the screen appears, because the first poll goes out at once;
  // `pass(0)` lets it be answered.
  async function show(...statuses: (ScriptedAnswer | Promise<ScriptedAnswer>)[]) {
    phone.server.on("auth.getLoginTokenStatus", ...statuses);
    stopClock();
    await phone.show("ExternalWebAuth", SIGN_IN);
    await pass(0);
  }

  it("waits through links without a readable code, and exchanges only the first that has one", async () => {
    phone.server.on(
      "auth.importLoginToken",
      ok({ type: "auth.authorizationSignUpRequired", authHash: "hash" }),
    );
    await show(ok({ status: "pending" }), ok({ status: "ready" }));
    expect(phone.testPlatform.links.opened).toEqual([SIGN_IN.authUrl]);
    // This is a broken percent sequence, on which `decodeURIComponent` throws. Neither it nor the
    // empty code may end the waiting, so the next poll two seconds later still reports "ready".
    returnWith("code=%E0%A4%A");
    returnWith("code=");
    await pass(2000);
    screen.getByText(/^В браузере всё готово/);

    // The code need not be the first parameter, and it is decoded: "a%2Fb" is sent as "a/b". The
    // link right after it comes too late to be exchanged.
    returnWith("x=1&code=a%2Fb");
    returnWith("code=second");
    await pass(10_000);
    expect(phone.sent("auth.importLoginToken")).toEqual([{ code: "a/b", verifier: "v", deviceId: "d" }]);
    expect(phone.stack().at(-1)).toBe("ExternalUsername");
    expect(polls()).toBe(2);
  });

  it("polls at once on coming back, never at double pace, and not after the user has cancelled", async () => {
    const slow = later<ScriptedAnswer>();
    await show(slow.promise, ok({ status: "pending" }));
    phone.testPlatform.appState.set("background");
    // Coming to the front polls although the first request is still open, which makes two.
    phone.testPlatform.appState.set("active");
    await pass(0);
    expect(polls()).toBe(2);
    slow.resolve(ok({ status: "pending" }));
    // The late answer must not start a second chain of polls: two seconds later there are three
    // calls, where two chains would have made four.
    await pass(2000);
    expect(polls()).toBe(3);

    press("Отменить");
    phone.testPlatform.alerts.press("Отменить");
    await pass(100);
    // After the cancellation is confirmed in the alert, neither a link nor ten more seconds may
    // cause a request.
    returnWith("code=late");
    await pass(10_000);
    expect([phone.stack(), polls(), phone.sent("auth.importLoginToken")]).toEqual([["Login"], 3, []]);
  });

  it("does not report a poll that fails while the code is being exchanged", async () => {
    const poll = later<ScriptedAnswer>();
    // The exchange is never answered, so the screen is still busy with it when the poll is
    // refused.
    phone.server.on("auth.importLoginToken", later<ScriptedAnswer>().promise);
    await show(poll.promise);
    returnWith("code=good");
    poll.resolve(refusal(400, "AUTH_HASH_INVALID"));
    await pass(0);
    expect(screen.queryByText("Не получилось")).toBeNull();
  });

  it("lets the stale link that started the app spoil only one attempt", async () => {
    phone.testPlatform.links.initial = "zuna://auth/google?code=stale";
    phone.server.on("auth.importLoginToken", { status: 400, data: {} });
    phone.server.on("auth.exportLoginToken", ok(SIGN_IN));
    phone.testPlatform.native.set("HmsAvailability", null);
    await show(ok({ status: "pending" }));
    screen.getByText("Не удалось войти через Google");

    vi.useRealTimers();
    press("Начать заново");
    press("Войти через Google");
    await screen.findByText("Продолжите вход через Google");
    // By the second attempt's first poll, the launch link would have been exchanged again if it
    // were read anew; the count below stays at one.
    await expect.poll(polls).toBe(2);
    expect(phone.sent("auth.importLoginToken")).toHaveLength(1);
  });

  it.each([
    [ok({ status: "expired" }), "Вход не завершён. Попробуйте снова."],
    [ok({ status: "expired", error: "AUTH_HASH_INVALID" }), "Сессия входа истекла. Начните заново."],
    [{ status: 400, data: {} }, "Не удалось войти через Google"],
  ])("gives up on the status %j", async (status, text) => {
    await show(status);
    // Ten seconds leave room for several polls at the two-second pace, so a count of one proves
    // that a final status stops them.
    await pass(10_000);
    screen.getByText(text);
    expect(polls()).toBe(1);
  });
});
