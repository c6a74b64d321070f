/*
 * Plays one sound at a time through an audio element and reports its progress to listeners.
 * `current` is the only track that counts: starting another or stopping drops it, and whatever an
 * older track still does is ignored by comparing it with `current`. Pausing and resuming also work
 * while the file is being opened, since the track remembers the last wish.
 */
import { setRepeating } from "../../clock";
import { fileUrl } from "../../files";
import { toPlatformError } from "../errors";
import { createListeners } from "../listeners";
import type { PlayReport, SoundPlayer } from "./soundPlayer";

const PLAY_REPORT_MS = 100;

interface Track {
  audio: HTMLAudioElement;
  /** What was asked for last, which the element learns only once its file is open. */
  paused: boolean;
  /**
   * Run once the track is dropped: they let go of its file and end its timer.
   */
  releases: (() => void)[];
}

const reports = createListeners<PlayReport>();
let current: Track | undefined;

export const browserPlayer: SoundPlayer = {
  async startPlayer(path) {
    dropCurrent();
    const track: Track = { audio: new Audio(), paused: false, releases: [] };
    current = track;
    const file = await fileUrl(path);
    // Another start or a stop came while the file was opening. `dropCurrent` could not know of
    // this file yet, so it is released here.
    if (current !== track) return file.release();

    const { audio } = track;
    audio.src = file.url;
    audio.onended = () => report(track, true);
    audio.onplay = audio.onpause = () => audio.ended || report(track, false);
    // A file that breaks off in the middle has finished too. One that does not even begin fails to play.
    audio.onerror = () => audio.currentTime > 0 && report(track, true);
    track.releases.push(
      file.release,
      setRepeating(() => audio.paused || report(track, false), PLAY_REPORT_MS),
    );
    await playUnlessPaused(track);
  },

  async pausePlayer() {
    if (!current) return;
    current.paused = true;
    current.audio.pause();
  },

  async resumePlayer() {
    if (!current) return;
    current.paused = false;
    current.audio.playbackRate = 1;
    // Without a source the file is still being opened, and `startPlayer` will play it once it is
    // there.
    if (current.audio.src) await playUnlessPaused(current);
  },

  stopPlayer: async () => dropCurrent(),

  async seekToPlayer(ms) {
    if (current) current.audio.currentTime = ms / 1000;
  },

  async setPlaybackSpeed(rate) {
    if (current) current.audio.playbackRate = rate;
  },

  addPlayListener: (listener) => reports.add(listener).remove,
};

async function playUnlessPaused({ audio, paused }: Track): Promise<void> {
  if (paused) return;
  // An error of the element ends the wait as well, should it come before `play()` settles.
  const broken = new Promise<never>((_, reject) => {
    audio.addEventListener("error", () => reject(new Error(audio.error?.message)), { once: true });
  });
  await Promise.race([audio.play(), broken]).catch((error: DOMException) => {
    // A pause or a stop that overtakes the start is no failure.
    if (error.name !== "AbortError") throw toPlatformError(error, "BAD_AUDIO");
  });
}

function report(track: Track, finished: boolean): void {
  if (current !== track) return;
  const { currentTime, duration, paused } = track.audio;
  // The duration is NaN until the element has read it, and infinite for an unbounded stream.
  const durationMs = Number.isFinite(duration) ? Math.round(duration * 1000) : 0;
  reports.emit({ positionMs: Math.round(currentTime * 1000), durationMs, finished, paused });
}

function dropCurrent(): void {
  if (!current) return;
  const { audio, releases } = current;
  // Cleared before the element is emptied, so that events set off by this report nothing.
  current = undefined;
  audio.removeAttribute("src");
  audio.load();
  for (const release of releases) release();
}
