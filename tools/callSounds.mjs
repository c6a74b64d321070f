// Makes the sounds of a running call: `node tools/callSounds.mjs`. The results are kept in the repository.
import { writeWav } from "./lib/wav.mjs";

const fileOf = (name) => new URL(`../src/assets/sounds/${name}.wav`, import.meta.url);

/** What a caller hears while the other phone rings. The app plays one period in a loop. */
const RINGBACK_TONE = { freqHz: 425, onMs: 1000, periodMs: 4000 };
/** A tone that starts or stops at once clicks. */
const EDGE_SECONDS = 0.015;

function ringback(seconds) {
  const nearestEdge = Math.min(seconds, RINGBACK_TONE.onMs / 1000 - seconds);
  const loudness = Math.max(0, Math.min(1, nearestEdge / EDGE_SECONDS));
  return 0.3 * loudness * Math.sin(2 * Math.PI * RINGBACK_TONE.freqHz * seconds);
}

/** A bubble that bursts: the pitch glides up from 420 Hz while the sound dies away. */
function bubble(seconds) {
  const loudness = Math.min(1, seconds / 0.004) * Math.exp(-38 * seconds);
  return 0.45 * loudness * Math.sin(2 * Math.PI * (420 * seconds + 3200 * seconds ** 2));
}

writeWav(fileOf("ringback"), { samplesPerSecond: 8000, seconds: RINGBACK_TONE.periodMs / 1000 }, ringback);
writeWav(fileOf("reaction"), { samplesPerSecond: 22_050, seconds: 0.16 }, bubble);
