/*
 * Checks the restore of a streak from the button to the reducer. Most tests render the real block
 * with its hook and replace only the calls to the server and the cabinet, then press buttons and
 * send payment signals as the user and the payment would. The last table calls the reducer
 * directly, because it is about changes in the kind of streak, which the rendered block keeps at
 * broken.
 */
import { screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { apiError } from "../../../../tests/support/apiError";
import { renderScreen } from "../../../../tests/support/renderScreen";
import { later } from "../../../../tests/support/scriptedPhone";
import { resetShell, settle } from "../../../../tests/support/shellState";
import { chatActions, type StreakRestoreResult } from "../../../chats/actions/chatActions";
import { useLimitsStore } from "../../../session/account/limitsStore";
import type { StreakKind } from "../../../uikit/streaks/streakView";
import { emitPaymentSignal } from "../../payments/paymentSignals";
import { paymentsApi } from "../../payments/paymentsApi";
import { type StreakRestoreState, streakRestoreReducer } from "./restoreState";
import { StreakRestoreBlock } from "./StreakRestoreBlock";

// Limits start out as null, so a test that depends on free restores or credits sets them before it
// renders.
beforeEach(() => {
  resetShell();
  useLimitsStore.setState({ limits: null });
  vi.spyOn(paymentsApi, "exportCabinetToken").mockResolvedValue({ url: "https://zuna.test/cabinet" });
});
afterEach(() => void vi.restoreAllMocks());

const show = () => renderScreen(() => <StreakRestoreBlock conversationId="chat" kind="broken" />).container;
/**
 * The button's test id contains its action, so this also fails when the block offers the other
 * action.
 */
const press = (action: string) => settle(() => screen.getByTestId(`streak-restore-${action}`).click());
const PAY: StreakRestoreResult = { kind: "paymentRequired" };

// The four requests are answered in turn by a failure, a demand for payment, a second demand that
// is held back, and success.
it("keeps one id through a failure, the payment and a signal that comes during a request", async () => {
  // This answer stays open until the test resolves it, so that signals can arrive while the
  // request is under way.
  const judgedTooEarly = later<StreakRestoreResult>();
  const restore = vi
    .spyOn(chatActions, "restoreStreak")
    .mockRejectedValueOnce(new Error("offline"))
    .mockResolvedValueOnce(PAY)
    .mockReturnValueOnce(judgedTooEarly.promise)
    .mockResolvedValue({ kind: "restored" });
  const block = show();
  await press("restore");
  expect(block.textContent).toContain("Не удалось восстановить серию");
  await press("restore");
  await press("pay");
  // A payment for another product must not start a request, so the count stays at 2.
  await settle(() => emitPaymentSignal("premium"));
  expect(restore).toHaveBeenCalledTimes(2);

  // The null signal names no product and starts the third request. The next two arrive while it
  // runs, and together they ask for one repeat, not two.
  for (const product of [null, "streakRestore", "streakRestore"])
    await settle(() => emitPaymentSignal(product));
  // The late demand for payment now triggers the repeat, which succeeds without another press.
  await settle(() => judgedTooEarly.resolve(PAY));
  expect(block.textContent).toBe("Серия восстановлена");
  // Equal arguments in all four calls prove that the request id stayed the same.
  expect(restore.mock.calls).toEqual(Array(4).fill(restore.mock.calls[0]));
});

// Both rows get the same refusal after the cabinet was opened, and only the credits differ. The
// end anchor in the second pattern makes sure that no word about a payment follows.
it.each([
  ["that the payment is kept", 1, /^Серию уже нельзя восстановить.Оплата сохранена/],
  ["nothing of a payment that was not made", 0, /^Серию уже нельзя восстановить.$/],
])("says %s when the streak can no longer be restored", async (_, credits, text) => {
  useLimitsStore.setState({ limits: { streakRestores: { paidEnabled: true, freeLeft: 0, credits } } });
  vi.spyOn(chatActions, "restoreStreak")
    .mockResolvedValueOnce(PAY)
    .mockRejectedValue(apiError("STREAK_NOT_RESTORABLE"));
  const block = show();
  await press("restore");
  await press("pay");
  await settle(() => emitPaymentSignal(null));
  expect(block.textContent).toMatch(text);
});

// The limits are known here and all of them are used up, unlike null limits, with which the button
// stays.
it("offers no button when nothing is left and nothing can be bought", () => {
  useLimitsStore.setState({ limits: { streakRestores: { paidEnabled: false, freeLeft: 0, credits: 0 } } });
  expect(show().textContent).toBe("Восстановления закончились");
});

/**
 * The flag says whether the cabinet was opened, which decides whether a payment may have been
 * made.
 */
const awaiting = (opened: boolean) => ({ step: "payment", randomId: "r", opened }) as const;
const PAID_IN_VAIN = { step: "paymentSaved", code: "STREAK_NOT_RESTORABLE" } as const;

// Each row gives a state, the new kind of the streak and the state that must follow.
it.each<[string, StreakRestoreState, StreakKind, StreakRestoreState]>([
  ["was restored while the cabinet was open", awaiting(true), "alive", { step: "paymentSaved" }],
  ["was restored before the cabinet was opened", awaiting(false), "alive", { step: "idle" }],
  ["lives, although its restore was refused", PAID_IN_VAIN, "alive", { step: "paymentSaved" }],
  ["lives after its restore", { step: "restored" }, "alive", { step: "restored" }],
  ["breaks again after a restore", { step: "restored" }, "broken", { step: "idle" }],
  ["breaks again after a payment was saved", PAID_IN_VAIN, "broken", { step: "idle" }],
])("follows a streak that %s", (_, state, kind, expected) => {
  expect(streakRestoreReducer(state, { type: "streakKind", kind })).toEqual(expected);
});
