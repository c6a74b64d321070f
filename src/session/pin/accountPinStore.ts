import type { AccountPinState, IsoTime } from "../../wire/records";
import { createAccountStore } from "../account/accountStore";
import { readUntilKnown } from "../account/stay";
import { accountPinApi } from "./accountPinApi";
import { pinRetryAtFromState } from "./pinRules";

interface AccountPinStore {
  /** Null until it is loaded. */
  state: AccountPinState | null;
  /** Until when PIN entry is paused on this device. */
  retryAt: IsoTime | null;
  /** Repeats itself after a failure, and never rejects. */
  load(): Promise<void>;
  setState(state: AccountPinState): void;
  /** Null ends the pause. */
  pause(retryAt: IsoTime | null): void;
}

export const useAccountPinStore = createAccountStore<AccountPinStore>((set, get) => ({
  state: null,
  retryAt: null,
  load: readUntilKnown(
    async () => get().setState((await accountPinApi.get()).data),
    "[pin] состояние PIN не загрузилось:",
  ),
  setState: (state) => set({ state, retryAt: pinRetryAtFromState(state) }),
  pause(retryAt) {
    const { state } = get();
    set({
      retryAt,
      state: state?.type === "accountPinSet" ? { ...state, retryAt: retryAt ?? undefined } : state,
    });
  },
}));
