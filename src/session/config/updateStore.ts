/*
 * Remembers whether the server has refused this build and when the soft prompt was last shown.
 * Refusals live in memory only, and each one raises an epoch. Work that may clear a refusal reads
 * the epoch first and hands it back on success. The time of the prompt is also written to storage,
 * from which `hydrate` restores it once.
 */
import { bestEffort } from "../../foundation/async/bestEffort";
import { now } from "../../platform/clock";
import { getItem, setItem } from "../../platform/keyValueStore";
import { create } from "../../platform/store";
import type { UpgradeSignal } from "./updateDecision";

export const SOFT_UPDATE_SHOWN_KEY = "app.update.softShownAt";

interface UpdateState {
  upgradeSignal: UpgradeSignal | null;
  /** Counts every noted signal, so that work begun before a refusal cannot clear it. */
  upgradeEpoch: number;
  softShownAt: number | null;
  hydrated: boolean;
  noteUpgradeRequired(signal: UpgradeSignal): void;
  /** `epoch` is the `upgradeEpoch` at the start of the work that succeeded. */
  clearUpgradeSignal(epoch: number): void;
  hydrate(): Promise<void>;
  markSoftShown(at?: number): void;
}

const isSameSignal = (a: UpgradeSignal, b: UpgradeSignal) =>
  a.storeUrl === b.storeUrl && a.minBuild === b.minBuild && !a.sticky === !b.sticky;

async function readSoftShownAt(): Promise<number | null> {
  try {
    // Without the NaN, a missing item would be read as `Number(null)`, which is 0 and passes for a
    // real time.
    const shownAt = Number((await getItem(SOFT_UPDATE_SHOWN_KEY)) ?? Number.NaN);
    return Number.isFinite(shownAt) ? shownAt : null;
  } catch (error) {
    console.warn("[update] не удалось прочитать метку показа:", error);
    return null;
  }
}

export const useUpdateStore = create<UpdateState>()((set, get) => ({
  upgradeSignal: null,
  upgradeEpoch: 0,
  softShownAt: null,
  hydrated: false,
  noteUpgradeRequired(signal) {
    const { upgradeSignal: held, upgradeEpoch } = get();
    // An ordinary refusal must not replace a sticky one: the next configuration load would clear it.
    const keepsHeld = held && (isSameSignal(held, signal) || (held.sticky && !signal.sticky));
    // The epoch rises even if the held signal stays, because a repeated refusal must also outdate
    // work already under way. Keeping the same object spares subscribers a change.
    set({ upgradeSignal: keepsHeld ? held : signal, upgradeEpoch: upgradeEpoch + 1 });
  },
  clearUpgradeSignal(epoch) {
    const { upgradeSignal, upgradeEpoch } = get();
    // An epoch of 1 cannot clear once a second refusal has raised the counter to 2.
    if (upgradeSignal && !upgradeSignal.sticky && epoch >= upgradeEpoch) set({ upgradeSignal: null });
  },
  async hydrate() {
    if (get().hydrated) return;
    const stored = await readSoftShownAt();
    // The state is read again after the wait, so a prompt marked in the meantime wins over the
    // older stored time.
    set({ softShownAt: get().softShownAt ?? stored, hydrated: true });
  },
  markSoftShown(at = now()) {
    // Memory is updated first, so the mark holds for this run even if saving it fails.
    set({ softShownAt: at });
    bestEffort(setItem(SOFT_UPDATE_SHOWN_KEY, String(at)), "[update] не удалось сохранить метку показа:");
  },
}));
