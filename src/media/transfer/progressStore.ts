/*
 * Keeps, per message address, the fraction of a running transfer and, apart from it, that of a
 * video's compression. The setters and clearers go through one function that swaps in a new map,
 * and the two hooks pick out a single entry, so a view follows its own message only. A missing
 * entry reads as undefined.
 */
import type { MessageAddress } from "../../chatdata/model/message";
import { withEntry, without } from "../../foundation/records";
import { create } from "../../platform/store";
import { clampFraction } from "../../uikit/indicators/fraction";

type Fractions = Record<MessageAddress, number>;

interface MediaProgressState {
  /** The uploads and downloads that are running. */
  progress: Fractions;
  /** The compression of videos. */
  prepare: Fractions;
  setProgress(address: MessageAddress, fraction: number): void;
  clearProgress(address: MessageAddress): void;
  setPrepareProgress(address: MessageAddress, fraction: number): void;
  clearPrepareProgress(address: MessageAddress): void;
}

export const useMediaProgressStore = create<MediaProgressState>()((set, get) => {
  function change(map: "progress" | "prepare", address: MessageAddress, fraction?: number) {
    const before = get()[map];
    // Only undefined removes the entry; a fraction of 0 is stored and means started.
    const after =
      fraction === undefined ? without(before, address) : withEntry(before, address, clampFraction(fraction));
    // An unchanged map is not set, so subscribers are not woken for nothing.
    if (after !== before) set({ [map]: after });
  }
  return {
    progress: {},
    prepare: {},
    setProgress: (address, fraction) => change("progress", address, fraction),
    clearProgress: (address) => change("progress", address),
    setPrepareProgress: (address, fraction) => change("prepare", address, fraction),
    clearPrepareProgress: (address) => change("prepare", address),
  };
});

export function useMediaProgress(address: MessageAddress): number | undefined {
  return useMediaProgressStore((state) => state.progress[address]);
}

export function usePrepareProgress(address: MessageAddress): number | undefined {
  return useMediaProgressStore((state) => state.prepare[address]);
}
