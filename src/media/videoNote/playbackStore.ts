import type { Stop } from "../../foundation/async/stop";
import { create } from "../../platform/store";
import { takeSound } from "../sound";

/** The keys are media addresses. */
interface VideoNotePlaybackState {
  /** The note that may loop muted in its bubble. */
  autoKey: string | null;
  /** The note that plays with sound in the viewer. */
  soundKey: string | null;
  setAuto(key: string | null): void;
  /** Does nothing while something is recorded. */
  playWithSound(key: string): void;
  stopSound(): void;
}

let releaseSound: Stop | undefined;

export const useVideoNotePlaybackStore = create<VideoNotePlaybackState>()((set, get) => ({
  autoKey: null,
  soundKey: null,
  setAuto(autoKey) {
    if (get().autoKey !== autoKey) set({ autoKey });
  },
  playWithSound(soundKey) {
    releaseSound = takeSound(get().stopSound);
    if (releaseSound) set({ soundKey });
  },
  stopSound() {
    releaseSound?.();
    if (get().soundKey !== null) set({ soundKey: null });
  },
}));
