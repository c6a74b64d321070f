/*
 * Covers the PIN rules, their texts, the entry dialogue and the remembered PIN. Times are passed
 * in as numbers where possible; one test freezes `Date` and sets the shared server clock instead.
 * The remembered PIN lives in module state, so the order of the steps in its test matters.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { serverClock } from "../serverClock";
import { advancePinFlow, type PinFlowResult, startPinFlow } from "./pinFlow";
import { isValidPin, pinPauseFromError, pinSetupStage, pinWaitSecondsFrom } from "./pinRules";
import { accountPinLine, pinWaitLine } from "./pinTexts";
import { rememberedPin, rememberPin } from "./rememberedPin";

it("a PIN is four ASCII digits", () => {
  // "123\n" also has four characters, so the length alone would let it through, and the Arabic
  // digits show that only 0-9 count.
  expect(["0123", "123", "12345", "12a4", "١٢٣٤", "123\n"].filter(isValidPin)).toEqual(["0123"]);
});

// Minutes are rounded up before hours are split off: 61 s makes 2 minutes, and 3599 s makes 60,
// which reads as 1 hour 0 minutes.
it.each([
  [59, "59 с"],
  [61, "2 мин"],
  [3599, "1 ч 0 мин"],
])("a wait of %i s reads %s", (seconds, wait) => {
  expect(pinWaitLine(seconds)).toBe(`Следующая попытка через ${wait}`);
});

it("the pause that the server names shows in the PIN's row until it is over", () => {
  const retryAt = pinPauseFromError({ status: 400, body: { retryAfter: 30 } }, 0)!;
  // At 500 ms there are 29.5 s left, which are shown as 30.
  expect(accountPinLine({ type: "accountPinSet", retryAt }, 500)).toBe(
    "Задан · следующая попытка через 30 с",
  );
  expect(accountPinLine({ type: "accountPinSet", retryAt }, 30_000)).toBe("Задан");
});

it("a pause lasts no longer on a phone whose clock is an hour behind", () => {
  // Only `Date` is frozen, so no time passes between the steps and both pauses come out at exactly
  // 30 s.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const serverTime = Date.now() + 3_600_000;
  serverClock.ask()(serverTime);
  const named = new Date(serverTime + 30_000).toISOString();
  const counted = pinPauseFromError({ status: 400, body: { retryAfter: 30 } });
  // The arrow function keeps `map` from passing its index as `now`.
  expect([named, counted].map((retryAt) => pinWaitSecondsFrom(retryAt))).toEqual([30, 30]);
});

// In the "change" row 2222 does not repeat 1111, so the dialogue goes back to the new PIN and
// takes 3333 twice, without asking for 0000 again.
it.each([
  ["set", ["1111", "1111"], { pin: "1111" }],
  ["remove", ["0000"], { currentPin: "0000" }],
  ["change", ["0000", "1111", "2222", "3333", "3333"], { pin: "3333", currentPin: "0000" }],
] as const)("the dialogue to %s a PIN ends after %j", (mode, entries, outcome) => {
  let result: PinFlowResult = { kind: "step", flow: startPinFlow(mode) };
  for (const pin of entries)
    result = "flow" in result ? advancePinFlow(result.flow, pin) : expect.unreachable();
  // The strict comparison also fails on a key that is present but undefined, such as `currentPin`
  // after "set".
  expect(result).toStrictEqual({ kind: "done", ...outcome });
});

it.each([
  ["User", true, null, null, false, "required"],
  ["User", true, "primary", "accountPinSet", false, "none"],
  ["User", true, "linked", null, false, "none"],
  ["Review", true, "primary", null, false, "none"],
  ["User", false, "primary", "accountPinNone", false, "offer"],
  ["User", false, "primary", "accountPinNone", true, "none"],
  ["User", false, null, "accountPinNone", false, "none"],
  ["User", false, "primary", null, false, "none"],
] as const)(
  "a %s (PIN required: %s) on a %s device with state %s (postponed: %s) is at stage %s",
  (role, pinRequired, deviceRole, type, postponed, stage) => {
    // A state with nothing but its type is enough here, and a null type stands for a state that is
    // not loaded.
    expect(pinSetupStage({ role, pinRequired }, deviceRole, type && { type }, postponed)).toBe(stage);
  },
);

it("a remembered PIN is given to its own user only", () => {
  // Has to come before `rememberPin`, to cover a missing user while nothing is remembered.
  expect(rememberedPin(undefined)).toBeNull();
  rememberPin("anna", "1234");
  expect(["anna", "boris", undefined].map(rememberedPin)).toEqual(["1234", null, null]);
});
