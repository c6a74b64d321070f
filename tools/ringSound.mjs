// Makes the ring of an incoming call: `node tools/ringSound.mjs`. The result is kept in the repository.
import { writeWav } from "./lib/wav.mjs";

const TARGET = new URL("../src/platform/internal/notifications/ring.wav", import.meta.url);
const SAMPLES_PER_SECOND = 11_025;
/** One round of the loop, with the pause before the next. */
const LENGTH_SECONDS = 3;
/** A rising chime, struck twice: the time of each note in seconds, and its pitch in hertz. */
const NOTES = [0, 0.9].flatMap((start) =>
  [659, 831, 988, 1319].map((hertz, step) => [start + step * 0.14, hertz]),
);

/** A struck bar: it swells within 5 ms, so that it does not click, and dies away. */
function strike(seconds, hertz) {
  if (seconds < 0) return 0;
  const phase = 2 * Math.PI * hertz * seconds;
  const loudness = Math.min(1, seconds / 0.005) * Math.exp(-6 * seconds);
  return loudness * (Math.sin(phase) + 0.2 * Math.sin(2 * phase));
}

const chime = (seconds) =>
  NOTES.reduce((sum, [start, hertz]) => sum + strike(seconds - start, hertz), 0) * 0.35;

writeWav(TARGET, { samplesPerSecond: SAMPLES_PER_SECOND, seconds: LENGTH_SECONDS }, chime);
