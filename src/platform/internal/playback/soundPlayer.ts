export interface PlayReport {
  positionMs: number;
  /** 0 while it is not known. */
  durationMs: number;
  finished: boolean;
  /** Also by a key of the headphones or of the keyboard, which nobody else tells of. */
  paused: boolean;
}

/** Starting and resuming both begin at the rate 1. */
export interface SoundPlayer {
  startPlayer(path: string): Promise<void>;
  pausePlayer(): Promise<void>;
  resumePlayer(): Promise<void>;
  stopPlayer(): Promise<void>;
  seekToPlayer(ms: number): Promise<void>;
  setPlaybackSpeed(rate: number): Promise<void>;
  addPlayListener(listener: (report: PlayReport) => void): () => void;
}
