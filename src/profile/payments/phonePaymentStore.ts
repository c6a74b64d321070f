/*
 * Holds the server's last answer about payment for the phone check and folds overlapping refreshes
 * together. Callers within a stay share one run: a refresh raises its flag, and a single loop asks
 * until the flag stays down.
 */
import { createAccountStore } from "../../session/account/accountStore";
import { perStay } from "../../session/account/stay";
import { PHONE_PAYMENT_TYPES, type PhoneVerificationPaymentState } from "../../wire/payments";
import { paymentsApi } from "./paymentsApi";

interface PhonePaymentState {
  state: PhoneVerificationPaymentState | null;
  /** Never rejects. Any number of calls during a request cost one more request. */
  refresh(): Promise<void>;
}

interface Run {
  again: boolean;
  /** Absent while no request is under way. */
  done?: Promise<void>;
}

const runOfStay = perStay((): Run => ({ again: false }));

export const usePhonePaymentStore = createAccountStore<PhonePaymentState>((set) => {
  async function refreshUntilCurrent(run: Run): Promise<void> {
    while (run.again) {
      // Lowered before the request, so a refresh during the wait raises it again and earns another
      // round.
      run.again = false;
      try {
        const answer = await paymentsApi.getPhoneVerificationState();
        set({ state: PHONE_PAYMENT_TYPES.includes(answer.type) ? answer : null });
      } catch (error) {
        console.warn("[payments] payments.getPhoneVerificationState не удался:", error);
      }
    }
    // Nothing is awaited after the last look at the flag, so no refresh can fall in between.
    run.done = undefined;
  }

  return {
    state: null,
    refresh() {
      const run = runOfStay();
      run.again = true;
      run.done ??= refreshUntilCurrent(run);
      return run.done;
    },
  };
});
