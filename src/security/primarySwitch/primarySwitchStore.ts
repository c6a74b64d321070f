import { createAccountStore } from "../../session/account/accountStore";
import { oneRunPerStay } from "../../session/account/stay";
import type { PrimarySwitchState } from "../../wire/account";
import type { BackupProgress } from "../backup/progress";
import { primarySwitchApi } from "./primarySwitchApi";

interface PrimarySwitchStore {
  /** It is null until the first record of this sign-in has been read. */
  state: PrimarySwitchState | null;
  loaded: boolean;
  progress: BackupProgress | null;

  /** Joins a read that is under way. Gives null when the read failed, and never rejects. */
  refresh(): Promise<PrimarySwitchState | null>;
  setState(state: PrimarySwitchState): void;
  setProgress(progress: BackupProgress | null): void;
}

export const usePrimarySwitchStore = createAccountStore<PrimarySwitchStore>((set, get) => ({
  state: null,
  loaded: false,
  progress: null,

  refresh: oneRunPerStay(async () => {
    try {
      const { data } = await primarySwitchApi.get();
      get().setState(data);
      return data;
    } catch (error) {
      console.warn("[primary] не удалось прочитать заявку на смену основного:", error);
      return null;
    }
  }),

  setState: (state) => set({ state, loaded: true }),
  setProgress: (progress) => set({ progress }),
}));
