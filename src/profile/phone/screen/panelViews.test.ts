/*
 * Checks the rules that decide what each page offers, with reducePanel supplying the states that
 * follow a flood wait, an expiry or a change of methods. Times are plain milliseconds passed in as
 * arguments, so no clock has to be faked.
 */
import { expect, it } from "vitest";
import { type PhonePanelState, reducePanel, type StateOf } from "../flow/panelState";
import { failedView, limitedView, methodChoices, sendButton, sentActions } from "./panelViews";

const [SMS, CALL] = ["sms:free", "incomingCall:free"];
const ATTEMPT = { phone: "+79161234567", method: SMS };
/**
 * An SMS attempt that may be resent after 60 seconds and runs out after 120.
 */
const SENT: StateOf<"sent"> = {
  kind: "sent",
  ...ATTEMPT,
  sent: { authHash: "now", timeout: 120, codeType: { type: "sentCodeTypeSms", length: 6 } },
  deadlineMs: 120_000,
  resendAtMs: 60_000,
  attemptsLeft: null,
};
/**
 * Shortens a text key for the tables below: "profile.phone.choose.freeOutMonth" becomes
 * "freeOutMonth".
 */
const name = (key: string | undefined) => key?.replace(/^profile\.phone\.(choose\.)?/, "");
/**
 * Gives the seconds on the button at 800 ms, or undefined if it doesn't wait. The uneven time
 * shows the rounding up: 60,000 less 800 leaves 59.2 seconds, which reads as 60.
 */
const waitOf = (state: PhonePanelState, method: string) =>
  sendButton(state, { method, labelKey: "profile.phone.newCode" }, 800).params?.seconds;
const flooded = (method: string) => reducePanel(SENT, { type: "floodWait", method, retryAfter: 5, nowMs: 0 });

it("lets a flood wait move the resend earlier, and marks another option only on that state", () => {
  // sendButton takes the later of resend time and flood wait, so the 5 for SMS proves that the
  // flood wait has moved the resend time itself.
  expect([waitOf(SENT, SMS), waitOf(flooded(SMS), SMS), waitOf(flooded(SMS), CALL)]).toEqual([
    60,
    5,
    undefined,
  ]);
  expect([waitOf(flooded(CALL), SMS), waitOf(flooded(CALL), CALL)]).toEqual([60, 5]);
  // The flood wait doesn't outlive the state it was set on.
  expect(reducePanel(flooded(CALL), { type: "expired", authHash: "now" }).flood).toBeUndefined();
});

it("ignores news of an earlier attempt, and lets an attempt end when the methods are switched off", () => {
  // No method in this list is known to the app, which amounts to having none.
  const switchedOff = { type: "methodsChanged", methods: ["pigeon"] } as const;
  // toBe asks for the same object, so even an equal copy would fail.
  expect(reducePanel(SENT, { type: "expired", authHash: "earlier" })).toBe(SENT);
  expect(reducePanel(SENT, switchedOff)).toBe(SENT);
  expect(reducePanel({ kind: "enterPhone" }, switchedOff)).toEqual({ kind: "disabled" });
});

it("offers another call only ten seconds after the deadline", () => {
  const codeType = { type: "sentCodeTypeIncomingCall", callPhone: "+7" } as const;
  const calling = { ...SENT, method: CALL, sent: { ...SENT.sent, codeType } };
  // The deadline of 120,000 plus the grace of 10,000 makes 130,000 the first moment at which the
  // call is offered again.
  const offered = [129_999, 130_000].map((time) => sentActions(calling, [CALL], time).resend?.method);
  expect(offered).toEqual([undefined, CALL]);
});

it("lists the known choices in their order, each with what is left of it", () => {
  // The unknown method drops out of the result. The free SMS has 2 left today but 0 this month, so
  // the month decides its note.
  const options = [
    { method: "sms", tier: "paid", left: { pack: 0 } },
    { method: "pigeon", tier: "free" },
    { method: "sms", tier: "free", left: { day: 2, month: 0 } },
    { method: "incomingCall", tier: "paid", left: { pack: 2 } },
    { method: "incomingCall", tier: "free" },
  ];
  const choices = methodChoices({ options, pack: { paid: true } });
  expect(choices.map(({ method, tag, note }) => [method, name(tag?.key), name(note?.key)])).toEqual([
    [CALL, "free", undefined],
    [SMS, undefined, "freeOutMonth"],
    ["incomingCall:paid", "paidTag", "left"],
    ["sms:paid", undefined, "paidOut"],
  ]);
});

// 7,200,500 ms is just over two hours and rounds up to 3, and 86,401,000 ms is one second over a
// day and gives 2 days. Once the wait is over, the retry goes to the call because SMS isn't on
// offer.
it.each([
  ["day", 7_200_500, [SMS], "limited 3", undefined],
  ["month", 86_401_000, [SMS], "limitedMonth 2", undefined],
  ["pack", 0, [SMS], "limitedPaid", undefined],
  ["day", 0, [CALL], "hint.retry", CALL],
  ["day", 0, [], "disabled", undefined],
] as const)(
  "the limit of the %s with %i ms left and %j on offer",
  (window, retryAtMs, available, line, retry) => {
    const view = limitedView({ kind: "limited", ...ATTEMPT, window, retryAtMs }, available, 0);
    const lines = view.lines.map(({ key, params = {} }) => [name(key), ...Object.values(params)].join(" "));
    expect([lines, view.retry?.method]).toEqual([[line], retry]);
  },
);

// A new code is offered only by the method that was used. The line about being disabled is added
// only when no method is left at all.
it.each([
  [[SMS], ["codeExpired"], "newCode"],
  [[CALL], ["codeExpired"], undefined],
  [[], ["codeExpired", "disabled"], undefined],
])("an expired code with %j on offer", (available, lines, retry) => {
  const view = failedView({ kind: "failed", ...ATTEMPT, reason: "codeExpired" }, available);
  expect([view.lines.map(({ key }) => name(key)), name(view.retry?.labelKey)]).toEqual([lines, retry]);
});
