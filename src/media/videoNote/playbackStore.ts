import { create } from "../../platform/store";
import { interruptPlayback } from "../voice/currentPlayback";

/** The keys are media addresses. */
interface VideoNotePlaybackState {
  /** The note that may loop muted in its bubble. */
  autoKey: string | null;
  /** The note that plays with sound in the viewer. */
  soundKey: string | null;
  setAuto(key: string | null): void;
  playWithSound(key: string): void;
  stopSound(): void;
}

export const useVideoNotePlaybackStore = create<VideoNotePlaybackState>()((set, get) => ({
  autoKey: null,
  soundKey: null,
  setAuto(autoKey) {
    if (get().autoKey !== autoKey) set({ autoKey });
  },
  playWithSound(soundKey) {
    interruptPlayback();
    set({ soundKey });
  },
  stopSound() {
    if (get().soundKey !== null) set({ soundKey: null });
  },
}));
