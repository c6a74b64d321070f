/*
 * Drives the phone verification through its hook, with fake timers and scripted server answers.
 * Most tests choose a number, send by an option key such as "sms:free", and then move the clock,
 * close the screen or let an answer arrive late. What the hook shows and how often the server was
 * asked are the results. Promises made by later() let a test decide what happens before an answer
 * lands.
 */
import { act, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { apiError } from "../../../../tests/support/apiError";
import { fullUser, later } from "../../../../tests/support/scriptedPhone";
import { resetShell, user } from "../../../../tests/support/shellState";
import { usersApi } from "../../../chatdata/directory/usersApi";
import { type ScriptedAnswer, testPlatform } from "../../../platform/testing";
import { setActiveAccount } from "../../../session/account/accountScope";
import { useAuthStore } from "../../../session/account/authStore";
import { beginStay, endStay } from "../../../session/account/stay";
import type { SentCode } from "../../../wire/phoneCheck";
import { usePhonePaymentStore } from "../../payments/phonePaymentStore";
import { verificationApi } from "../verificationApi";
import { usePhoneVerification } from "./usePhoneVerification";

const PHONE = "+79161234567";
const SMS: SentCode = { authHash: "a", timeout: 900, codeType: { type: "sentCodeTypeSms", length: 6 } };
/**
 * The short timeout lets a test reach the deadline of a call in six seconds.
 */
const CALL: SentCode = {
  ...SMS,
  timeout: 6,
  codeType: { type: "sentCodeTypeIncomingCall", callPhone: "+7" },
};
const CONFIRMATION = { user: fullUser("anna"), tokens: { accessToken: "access", refreshToken: "refresh" } };

const answer = <Data,>(data: Data) => ({ status: 200, headers: {}, data });
/**
 * Even with 0 ms this lets settled promises run on and the hook render again.
 */
const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms));
/**
 * Stands in for the real sign-in, so the calls show which session would have been taken over.
 */
const setAuth = vi.fn(async () => undefined);

beforeEach(() => {
  resetShell();
  // The fake clock has to be in place before the hook is rendered, or its timers would be real
  // ones.
  vi.useFakeTimers();
  setAuth.mockClear();
  endStay();
  beginStay("anna");
  useAuthStore.setState({ user: user(), setAuth });
  const options = [{ method: "sms", tier: "paid" }];
  // The pack is unpaid, so a ":paid" key leads to the payment, while a ":free" key is sent at
  // once.
  vi.spyOn(verificationApi, "getOptions").mockResolvedValue(answer({ options, pack: { paid: false } }));
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

async function sendBy(method: string) {
  const { result: flow, unmount } = renderHook(() => usePhoneVerification(["sms", "incomingCall"]));
  // The async act lets the options arrive before the send. While they are missing, needsPayment()
  // leaves the decision to the server, and a paid key would be sent instead of stopping at the
  // payment.
  await act(async () => flow.current.chooseMethod(PHONE));
  // The send is not awaited, because some tests hold its answer back and would hang here.
  await act(async () => void flow.current.send(PHONE, method));
  return { flow, unmount };
}

describe("a confirmation that is answered after the screen has closed", () => {
  // The same account signs in again, so only the stay differs and a comparison of names would not
  // notice.
  const signInAgain = () => {
    endStay();
    beginStay("anna");
  };

  it.each([
    [
      "keeps a linked device linked",
      () => useAuthStore.setState({ linked: true }),
      [[CONFIRMATION.user, "access", "refresh", { linked: true }]],
    ],
    ["does not undo a sign-out", endStay, []],
    ["does not replace the session of the next sign-in", signInAgain, []],
  ])("%s", async (_, meanwhile, signIns) => {
    const confirmation = later<ScriptedAnswer>();
    vi.spyOn(verificationApi, "sendCode").mockResolvedValue(answer(SMS));
    // The answer is held back at the HTTP level, not by a spy on confirm(), so the session's own
    // transport takes part in the test.
    testPlatform.http.answer(() => confirmation.promise);
    const { flow, unmount } = await sendBy("sms:free");
    act(() => void flow.current.confirmCode("123456"));
    unmount();
    // This happens after the code was sent and before the answer. In the first case the linked
    // flag is set only now, so it must be read when the answer comes.
    meanwhile();
    confirmation.resolve(answer(CONFIRMATION));
    await pass();
    expect(setAuth.mock.calls).toEqual(signIns);
  });
});

describe("a code whose answer was lost", () => {
  const readNumber = (phoneNumber: string | null) =>
    vi.spyOn(usersApi, "getSelf").mockResolvedValue({ ...CONFIRMATION.user, phoneNumber });

  async function loseAnswer() {
    vi.spyOn(verificationApi, "sendCode").mockResolvedValue(answer(SMS));
    // An error without a code means that no answer came, so the flow keeps the code and rereads
    // the profile.
    vi.spyOn(verificationApi, "confirm").mockRejectedValueOnce(new Error("offline"));
    const screen = await sendBy("sms:free");
    act(() => screen.flow.current.setCode("123456"));
    await act(() => screen.flow.current.confirmCode());
    return screen;
  }

  it("can be sent again, as the server may not have got it", async () => {
    readNumber(null);
    const { flow } = await loseAnswer();
    // A refused code would have been cleared. This one stays in the field for another try.
    expect(flow.current).toMatchObject({ state: { kind: "sent" }, code: "123456", isUnanswered: true });
    vi.mocked(verificationApi.confirm).mockResolvedValue(answer(CONFIRMATION));
    await act(() => flow.current.confirmCode());
    expect(flow.current.state.kind).toBe("done");
  });

  it("counts as soon as the account's record says so", async () => {
    readNumber(PHONE);
    // The profile that is reread after the loss already has the number, so no second confirmation
    // is needed.
    expect((await loseAnswer()).flow.current.state.kind).toBe("done");
  });

  it("counts when the app was closed meanwhile", async () => {
    // The attempt is kept in the account's own storage, so an account has to be active first.
    await setActiveAccount("anna");
    readNumber(null);
    (await loseAnswer()).unmount();
    // The resumed SMS attempt asks for its options, and this refusal tells that the lost answer
    // was a success.
    vi.mocked(verificationApi.getOptions).mockRejectedValue(apiError("PHONE_ALREADY_LINKED"));
    const { result: flow } = renderHook(() => usePhoneVerification(["sms"]));
    await pass();
    expect(flow.current.state.kind).toBe("done");
  });
});

it("leads back to a code that is under way, and sends another only from there", async () => {
  const sendCode = vi.spyOn(verificationApi, "sendCode").mockResolvedValue(answer(SMS));
  const { flow } = await sendBy("sms:free");
  const sent = flow.current.state;
  act(() => flow.current.restart());
  act(() => flow.current.chooseMethod(PHONE));
  // Going back did not end the attempt, so this send returns to it without a request. The next one
  // starts from the "sent" state and therefore does ask the server.
  await act(() => flow.current.send(PHONE, "sms:free"));
  expect([flow.current.state, sendCode.mock.calls.length]).toEqual([sent, 1]);
  await act(() => flow.current.send(PHONE, "sms:free"));
  expect(sendCode).toHaveBeenCalledTimes(2);

  // An invalid hash makes the flow forget the attempt. Otherwise the next send would lead back to
  // a code that can no longer be confirmed.
  vi.spyOn(verificationApi, "confirm").mockRejectedValue(apiError("AUTH_HASH_INVALID"));
  await act(() => flow.current.confirmCode("123456"));
  await act(() => flow.current.send(PHONE, "sms:free"));
  expect(sendCode).toHaveBeenCalledTimes(3);
});

it("drops the answer to a send once the user has gone back", async () => {
  const sent = later<ReturnType<typeof answer<SentCode>>>();
  vi.spyOn(verificationApi, "sendCode").mockReturnValue(sent.promise);
  const { flow } = await sendBy("sms:free");
  // Going back abandons the request, which also has to stop the spinner, as the late answer will
  // not.
  act(() => flow.current.restart());
  sent.resolve(answer(SMS));
  await pass();
  expect(flow.current).toMatchObject({ state: { kind: "enterPhone" }, loading: false });
});

it.each([
  ["PHONE_OCCUPIED", {}, { kind: "enterPhone", notice: "phoneOccupied" }],
  ["PHONE_METHOD_UNAVAILABLE", {}, { kind: "chooseMethod", notice: "methodUnavailable" }],
  ["PHONE_CODE_LIMIT_EXCEEDED", { window: "week" }, { kind: "limited", window: "day" }],
  ["FLOOD_WAIT", {}, { kind: "chooseMethod", flood: { method: "sms:free" } }],
  ["UNHEARD_OF", {}, { kind: "chooseMethod", notice: "sendFailed" }],
])("shows the refusal %s", async (code, params, state) => {
  // The window "week" is not a known one and falls back to "day". A flood leaves the user at the
  // choice and only adds a mark.
  vi.spyOn(verificationApi, "sendCode").mockRejectedValue(apiError(code, params));
  expect((await sendBy("sms:free")).flow.current).toMatchObject({ state, loading: false });
});

it("sends by itself after the payment, waits out a flood mark, and does not loop on a refusal", async () => {
  const sendCode = vi
    .spyOn(verificationApi, "sendCode")
    .mockRejectedValueOnce(apiError("FLOOD_WAIT", { retryAfter: 5 }))
    .mockRejectedValue(apiError("PAYMENT_REQUIRED"));
  const { flow } = await sendBy("sms:paid");
  // The unpaid pack is known already, so the payment is shown without asking the server.
  expect([flow.current.state.kind, sendCode.mock.calls.length]).toEqual(["payment", 0]);

  // The news of the payment alone sets off the first send, which is refused for five seconds.
  await act(async () => usePhonePaymentStore.setState({ state: { type: "phoneVerificationPaid" } }));
  await pass(4000);
  expect(sendCode).toHaveBeenCalledTimes(1);
  // Now 4000 + 1000 ms have passed, the mark runs out and the second send follows.
  await pass(1000);
  // That send is refused for payment although the store says paid. Ten more seconds must bring no
  // third one.
  await pass(10_000);
  expect(sendCode).toHaveBeenCalledTimes(2);
});

it("goes on with an attempt after a restart, until the user has given it up", async () => {
  await setActiveAccount("anna");
  const open = async () => {
    const screen = renderHook(() => usePhoneVerification(["sms", "incomingCall"]));
    await pass();
    return screen;
  };
  // With 300 seconds instead of six, the attempt is still open when the second screen appears.
  vi.spyOn(verificationApi, "sendCode").mockResolvedValue(answer({ ...CALL, timeout: 300 }));
  const getStatus = vi
    .spyOn(verificationApi, "getStatus")
    .mockResolvedValueOnce(answer({ type: "phoneStatusPending" }))
    .mockResolvedValue(answer({ type: "phoneStatusConfirmed", ...CONFIRMATION }));
  (await sendBy("incomingCall:free")).unmount();
  const second = await open();
  expect(second.result.current).toMatchObject({ state: { kind: "sent", phone: PHONE }, secondsLeft: 300 });
  await pass(5000);
  expect([getStatus.mock.calls.length, second.result.current.state.kind]).toEqual([2, "done"]);
  second.unmount();

  (await sendBy("incomingCall:free")).unmount();
  // The 1 000 000 ms are past the deadline of 300 000, but within the further 3 600 000 for which
  // a kept call still counts.
  await pass(1_000_000);
  const late = await open();
  await pass();
  expect(late.result.current.state.kind).toBe("done");
  late.unmount();

  const { flow, unmount } = await sendBy("incomingCall:free");
  // Leaving the "sent" state removes the kept attempt, so the next screen has nothing to resume.
  act(() => flow.current.restart());
  unmount();
  expect((await open()).result.current.state.kind).toBe("enterPhone");
});

it("polls for a call through failures, and asks once more at the deadline", async () => {
  vi.spyOn(verificationApi, "sendCode").mockResolvedValue(answer(CALL));
  const getStatus = vi
    .spyOn(verificationApi, "getStatus")
    .mockRejectedValueOnce(new Error("offline"))
    .mockResolvedValueOnce(answer({ type: "phoneStatusPending" }))
    .mockResolvedValue(answer({ type: "phoneStatusExpired" }));
  const { flow } = await sendBy("incomingCall:free");
  // The six seconds take in a failed poll, a pending one and the last at the deadline, which
  // reports the expiry.
  await pass(6000);
  expect(flow.current.state).toMatchObject({ kind: "failed", reason: "notConfirmed" });
  await pass(10_000);
  // Ten seconds later the count is still three, so the polling has stopped with the failure.
  expect(getStatus).toHaveBeenCalledTimes(3);
});
