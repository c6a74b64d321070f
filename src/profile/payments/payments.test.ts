/*
 * Checks the payment helpers on their own terms: how a list of ways to pay becomes one kind, how
 * payment signals spread, how the phone payment store merges refreshes, and how a premium status
 * is offered and worded. The tables feed plain functions, while the store tests either stub the
 * API method or script the HTTP answer beneath it.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { later } from "../../../tests/support/scriptedPhone";
import { type ScriptedAnswer, testPlatform } from "../../platform/testing";
import { beginStay, endStay } from "../../session/account/stay";
import type { Premium } from "../../wire/account";
import { type PaymentOptionsView, paymentOptionsView } from "./paymentOptions";
import { emitPaymentSignal, onPaymentSignal } from "./paymentSignals";
import { paymentsApi } from "./paymentsApi";
import { usePhonePaymentStore } from "./phonePaymentStore";
import { premiumStatusLine, premiumView } from "./premiumView";

afterEach(() => void vi.restoreAllMocks());

it.each([
  [["paymentMethodGooglePlay", "paymentMethodCabinet"], "cabinet"],
  [["paymentMethodAppStore", "shells"], "storeOnly"],
  [["shells"], "unsupported"],
  [[], "none"],
])("the methods %j mean %s", (types, kind) => {
  // The cabinet wins over a store beside it, and a known store wins over an unknown type. An
  // unknown type alone gives "unsupported", unlike an empty list.
  expect(paymentOptionsView(types.map((type) => ({ type })))).toEqual({ kind });
});

it("tells the other listeners when one throws", () => {
  const heard = vi.fn();
  // The listener that throws is registered before the one that is checked.
  const stops = [onPaymentSignal(() => JSON.parse("")), onPaymentSignal(heard)];
  emitPaymentSignal("premium");
  for (const stop of stops) stop();
  expect(heard).toHaveBeenCalledWith("premium");
});

describe("the phone payment", () => {
  const { refresh } = usePhonePaymentStore.getState();
  const PAID = { type: "phoneVerificationPaid" } as const;

  it("is asked for once more, however often it is refreshed during a request", async () => {
    const ask = vi.spyOn(paymentsApi, "getPhoneVerificationState");
    ask.mockResolvedValueOnce({ type: "phoneVerificationUnpaid" }).mockResolvedValue(PAID);
    await Promise.all([refresh(), refresh(), refresh(), refresh()]);
    // The first call starts a request and the other three only ask for a repeat, so four calls
    // make two requests. The state must come from the second answer.
    expect([ask.mock.calls.length, usePhonePaymentStore.getState().state]).toEqual([2, PAID]);
  });

  it("does not take an answer that outlives a sign-out", async () => {
    const answer = later<ScriptedAnswer>();
    testPlatform.http.answer(() => answer.promise);
    const running = refresh();
    // The stay changes while the answer is pending, and the same name signs in again, so the name
    // cannot tell the two stays apart.
    endStay();
    beginStay("anna");
    answer.resolve({ status: 200, data: PAID });
    await running;
    expect(usePhonePaymentStore.getState().state).toBeNull();
  });
});

it.each<[Premium | undefined, PaymentOptionsView | null, object, RegExp]>([
  [undefined, null, { visible: false }, /^Не подключён$/],
  [{ type: "premiumInactive" }, null, { visible: true, action: null }, /^Не/],
  [{ type: "premiumInactive" }, { kind: "none" }, { visible: false }, /^Не/],
  [
    { type: "premiumInactive", source: "payment" },
    { kind: "cabinet" },
    { action: "connect", sourceKey: null },
    /^Не/,
  ],
  [
    { type: "premiumActive", validUntil: "?" },
    { kind: "storeOnly" },
    { visible: true, action: null },
    /^Активен$/,
  ],
  [
    { type: "premiumActive", validUntil: "2030-01-31T22:00:00Z" },
    { kind: "cabinet" },
    { action: "extend" },
    /1 февраля 2030/,
  ],
])("premium %j with the options %j", (status, options, expected, line) => {
  const view = premiumView(status, options);
  expect(view).toMatchObject(expected);
  // 22:00 UTC on 31 January is already 01:00 on 1 February in Moscow. The date "?" cannot be
  // parsed, so that premium is shown as active without an end.
  expect(premiumStatusLine(view)).toMatch(line);
});
