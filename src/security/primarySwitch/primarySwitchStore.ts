import { createAccountStore } from "../../session/account/accountStore";
import { oneRunPerStay } from "../../session/account/stay";
import type { PrimarySwitchState } from "../../wire/account";
import type { BackupProgress } from "../backup/progress";
import { primarySwitchApi } from "./primarySwitchApi";

interface PrimarySwitchStore {
  /** It is null until the first record of this sign-in has been read, and while a phone that was let in learns its role. */
  state: PrimarySwitchState | null;
  loaded: boolean;
  progress: BackupProgress | null;
  /** The switch for which this phone waits while its user goes on in the app. */
  postponedId: string | null;

  /** Joins a read that is under way. */
  refresh(): Promise<PrimarySwitchState>;
  setState(state: PrimarySwitchState): void;
  setProgress(progress: BackupProgress | null): void;
}

export const usePrimarySwitchStore = createAccountStore<PrimarySwitchStore>((set, get) => ({
  state: null,
  loaded: false,
  progress: null,
  postponedId: null,

  refresh: oneRunPerStay(async () => {
    const { data } = await primarySwitchApi.get();
    get().setState(data);
    return data;
  }),

  setState: (state) => set({ state, loaded: true }),
  setProgress: (progress) => set({ progress }),
}));
