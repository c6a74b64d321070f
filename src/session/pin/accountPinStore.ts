import type { AccountPinState, IsoTime } from "../../wire/records";
import { createAccountStore } from "../account/accountStore";
import { accountPinApi } from "./accountPinApi";
import { pinRetryAtFromState } from "./pinRules";

interface AccountPinStore {
  /** Null until it is loaded. */
  state: AccountPinState | null;
  /** Until when PIN entry is paused on this device. */
  retryAt: IsoTime | null;
  load(): Promise<void>;
  setState(state: AccountPinState): void;
  /** Null ends the pause. */
  pause(retryAt: IsoTime | null): void;
}

export const useAccountPinStore = createAccountStore<AccountPinStore>((set, get) => ({
  state: null,
  retryAt: null,
  async load() {
    try {
      const { data } = await accountPinApi.get();
      get().setState(data);
    } catch (error) {
      console.warn("[pin] состояние PIN не загрузилось:", error);
    }
  },
  setState: (state) => set({ state, retryAt: pinRetryAtFromState(state) }),
  pause(retryAt) {
    const { state } = get();
    set({
      retryAt,
      state: state?.type === "accountPinSet" ? { ...state, retryAt: retryAt ?? undefined } : state,
    });
  },
}));
