/*
 * Renders the switch screens against a scripted server with fake timers, and checks what the user
 * sees while reads fail, calls do not come, codes die or a PIN is refused. Each test starts with
 * show, which resets the stores and draws the screen, in quarantine unless another is given. Later
 * steps change the answers and move the time on, as the polls and retries run by timers.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { renderScreen } from "../../../../tests/support/renderScreen";
import { ok, refusal } from "../../../../tests/support/scriptedPhone";
import { type ScriptedAnswer, testPlatform } from "../../../platform/testing";
import { useAuthStore } from "../../../session/account/authStore";
import { serverClock } from "../../../session/serverClock";
import { usePrimarySwitchStore } from "../primarySwitchStore";
import { refreshPrimarySwitch } from "../refreshPrimarySwitch";
import { PrimarySwitchQuarantineScreen, PrimarySwitchScreen } from "./PrimarySwitchScreen";

/**
 * It offers both phone methods and the PIN, so each card can be tested from this one answer. Its
 * switchId is what the last test expects to be postponed.
 */
const WAITING = ok({
  type: "primarySwitchPending",
  switchId: "s",
  isNewDevice: true,
  transferKey: null,
  createdAt: "2030-01-01T00:00:00.000Z",
  autoCompleteAt: "2030-01-02T00:00:00.000Z",
  phoneMethods: ["incomingCall", "sms"],
  pinAvailable: true,
});

/**
 * Even 0 ms lets settled promises and due timers run inside act, so the screen is up to date
 * afterwards.
 */
const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms));
const press = (name: string) => {
  fireEvent.click(screen.getByRole("button", { name }));
  return pass();
};

/** The server's answers go by method, and the test may change them. */
async function show(answers: Record<string, ScriptedAnswer>, Screen = PrimarySwitchQuarantineScreen) {
  // The clock is replaced before the screen is drawn, or its intervals would run in real time.
  vi.useFakeTimers();
  useAuthStore.setState({ deviceRole: "pending" });
  usePrimarySwitchStore.setState({ state: null, loaded: false });
  // The name after the prefix picks the answer, so getPrimarySwitch stands for the whole path. A
  // method without an entry gets WAITING.
  testPlatform.http.answer(({ path }) => answers[path.replace("/api/account.", "")] ?? WAITING);
  renderScreen(Screen);
  await pass();
  return answers;
}

// The clock and the platform are shared by the tests, and a leftover alert or answer would reach
// the next one.
afterEach(() => {
  vi.useRealTimers();
  testPlatform.reset();
});

it("repeats a first read that has failed", async () => {
  const answers = await show({ getPrimarySwitch: refusal(500, "INTERNAL") });
  expect(screen.queryByRole("button")).toBeNull();
  answers.getPrimarySwitch = WAITING;
  await pass(5000);
  screen.getByText("Почему нужно ждать");
});

it("does not offer what has just happened while the phone has not heard of its new role", async () => {
  // The first read finds the switch waiting and the next finds none, so refreshPrimarySwitch sets
  // the state to null while it learns the role. In quarantine that shows the spinner, which has no
  // button.
  const answers = await show({});
  answers.getPrimarySwitch = ok({ type: "primarySwitchNone" });
  await act(refreshPrimarySwitch);
  expect(screen.queryByRole("button")).toBeNull();
});

it("counts the wait by the server's clock", async () => {
  // The phone's clock is two hours ahead of the server's 21:30. Until midnight the server counts 2
  // h 30 min, where the phone's own clock would give 30 min.
  vi.setSystemTime("2030-01-01T23:30:00Z");
  serverClock.ask()(Date.parse("2030-01-01T21:30:00Z"));
  await show({});
  screen.getByText(/2 ч 30 мин/);
});

it("offers an SMS after two calls have not come, and another when its code is dead", async () => {
  const answers = await show({
    sendPrimarySwitchCode: ok({
      authHash: "h",
      codeType: { type: "sentCodeTypeIncomingCall", callPhone: "70001234567" },
    }),
    getPrimarySwitchCodeStatus: ok({ type: "phoneStatusExpired" }),
    confirmPrimarySwitchCode: refusal(400, "CODE_EXPIRED"),
  });
  // In each round the poll after 3000 ms finds the call expired. The SMS must be missing at 0 and
  // 1 missed calls, and the second round brings the count to 2.
  for (let call = 0; call < 2; call++) {
    expect(screen.queryByText("Получить код по SMS")).toBeNull();
    await press("Подтвердить по номеру");
    screen.getByText("+7 (000) 123-45-67");
    await pass(3000);
  }

  answers.sendPrimarySwitchCode = ok({ authHash: "h", codeType: { type: "sentCodeTypeSms", length: 6 } });
  await press("Получить код по SMS");
  // The sixth digit sends the code. CODE_EXPIRED then gives an alert and also lets the code go,
  // and the button is back because the two missed calls still count.
  fireEvent.change(screen.getByRole("textbox", { name: /код/i }), { target: { value: "123456" } });
  await pass();
  expect(testPlatform.alerts.shown).toMatchObject([{ title: "Не получилось" }]);
  screen.getByText("Получить код по SMS");
});

it("shows the pause after a wrong PIN, and no alert", async () => {
  // The refusal brings its own pause, and the same 30 seconds must appear in the line under the
  // cells.
  await show({ confirmPrimarySwitchPin: refusal(400, "ACCOUNT_PIN_INVALID", { retryAfter: 30 }) });
  fireEvent.change(screen.getByLabelText("PIN Zuna"), { target: { value: "0000" } });
  await pass();
  screen.getByText("Следующая попытка через 30 с");
  expect(testPlatform.alerts.shown).toEqual([]);
});

it("lets a user who has other screens put the wait off, also with the back key", async () => {
  const postponedId = () => usePrimarySwitchStore.getState().postponedId;
  await show({}, () => <PrimarySwitchScreen />);
  await press("Позже");
  expect(postponedId()).toBe("s");
  // Cleared so that the last check proves the work of the back key and not that of the button
  // before it.
  usePrimarySwitchStore.setState({ postponedId: null });
  testPlatform.back();
  expect(postponedId()).toBe("s");
});
