import { create } from "../../platform/store";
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
  clear(): void;
}

const EMPTY = { state: null, loaded: false, progress: null };

/** `clear` lets go of it, so that its answer cannot show one account's switch to the next. */
let reading: Promise<PrimarySwitchState | null> | undefined;

export const usePrimarySwitchStore = create<PrimarySwitchStore>()((set, get) => ({
  ...EMPTY,

  refresh() {
    if (reading) return reading;
    const read: Promise<PrimarySwitchState | null> = readSwitch().then((state) => {
      if (reading !== read) return null;
      reading = undefined;
      if (state) get().setState(state);
      return state;
    });
    reading = read;
    return read;
  },

  setState: (state) => set({ state, loaded: true }),
  setProgress: (progress) => set({ progress }),

  clear() {
    reading = undefined;
    set(EMPTY);
  },
}));

async function readSwitch(): Promise<PrimarySwitchState | null> {
  try {
    return (await primarySwitchApi.get()).data;
  } catch (error) {
    console.warn("[primary] не удалось прочитать заявку на смену основного:", error);
    return null;
  }
}
