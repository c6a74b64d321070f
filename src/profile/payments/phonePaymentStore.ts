import { create } from "../../platform/store";
import { PHONE_PAYMENT_TYPES, type PhoneVerificationPaymentState } from "../../wire/payments";
import { paymentsApi } from "./paymentsApi";

interface PhonePaymentState {
  state: PhoneVerificationPaymentState | null;
  /** Never rejects. Any number of calls during a request cost one more request. */
  refresh(): Promise<void>;
  clear(): void;
}

/** A run that `clear` has disowned writes nothing, so a late answer does not reach the next account. */
let running: { again: boolean; done?: Promise<void> } | undefined;

export const usePhonePaymentStore = create<PhonePaymentState>()((set) => {
  async function refreshUntilCurrent(run: { again: boolean }): Promise<void> {
    while (run.again && run === running) {
      run.again = false;
      try {
        const answer = await paymentsApi.getPhoneVerificationState();
        if (run === running) set({ state: PHONE_PAYMENT_TYPES.includes(answer.type) ? answer : null });
      } catch (error) {
        console.warn("[payments] payments.getPhoneVerificationState не удался:", error);
      }
    }
    if (run === running) running = undefined;
  }

  return {
    state: null,
    refresh() {
      running ??= { again: true };
      running.again = true;
      running.done ??= refreshUntilCurrent(running);
      return running.done;
    },
    clear() {
      running = undefined;
      set({ state: null });
    },
  };
});
