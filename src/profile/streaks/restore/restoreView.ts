/*
 * Decides what the restore block shows for each step of a restore. It is a pure function of the
 * step, the payment options, the kind of streak and the limits, and its result holds keys that the
 * block translates. The finished steps are handled first, then streaks that are not broken, and
 * only then the steps that can offer a button.
 */
import type { StreakKind } from "../../../uikit/streaks/streakView";
import type { AccountLimits } from "../../../wire/account";
import { cabinetReachable, type PaymentOptionsView } from "../../payments/paymentOptions";
import { isFinalCode, type StreakRestoreState } from "./restoreState";

export type RestoreLimits = AccountLimits["streakRestores"];

const RESTORE_BUTTON = { key: "streak.restore.button", action: "restore" } as const;
const PAY_BUTTON = { key: "streak.restore.goCabinet", action: "pay" } as const;

export interface RestoreView {
  button: typeof RESTORE_BUTTON | typeof PAY_BUTTON | null;
  notice: { key: string } | null;
  reason?: { key: string };
}

const noticeOnly = (key: string): RestoreView => ({ button: null, notice: { key } });

export function streakRestoreView(
  state: StreakRestoreState,
  options: PaymentOptionsView | null,
  kind: StreakKind,
  restores: RestoreLimits | undefined,
): RestoreView {
  if (state.step === "restored") return noticeOnly("streak.restore.done");
  if (state.step === "paymentSaved") {
    const reason = state.code ? { key: `errors.${state.code}` } : null;
    // The server asks for a payment only when no credit is left, so a credit is a payment.
    const isPaid = restores !== undefined && restores.credits > 0;
    // Without a credit only the reason is left, and without a reason the block disappears.
    if (!isPaid) return { button: null, notice: reason };
    return { ...noticeOnly("streak.restore.paymentSaved"), ...(reason && { reason }) };
  }
  // This must come after the two finished steps, because a restored streak is no longer broken and
  // its message would be lost.
  if (kind !== "broken") return { button: null, notice: null };

  const noPayment = noticeOnly(
    options?.kind === "unsupported" ? "payment.unsupported" : "streak.restore.noneLeft",
  );
  const canPay = restores?.paidEnabled && cabinetReachable(options);
  // Limits that are not known do not count as used up, so the button stays and the server decides.
  const isExhausted = restores !== undefined && !canPay && restores.freeLeft <= 0 && restores.credits <= 0;
  switch (state.step) {
    case "idle":
      return isExhausted ? noPayment : { button: RESTORE_BUTTON, notice: null };
    case "restoring":
      return { button: RESTORE_BUTTON, notice: null };
    case "payment": {
      const key = state.opened ? "streak.restore.waitPayment" : "streak.restore.paidHint";
      // The limits are not asked again here, since the server has already demanded a payment. Only
      // a cabinet that cannot be reached takes the button away.
      return cabinetReachable(options) ? { button: PAY_BUTTON, notice: { key } } : noPayment;
    }
    case "failed":
      // Trying again would not help after a final code, so the error stands without a button.
      if (isFinalCode(state.code)) return noticeOnly(`errors.${state.code}`);
      return isExhausted ? noPayment : { button: RESTORE_BUTTON, notice: { key: "streak.restore.failed" } };
  }
}
