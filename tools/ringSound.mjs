// Makes the ring of an incoming call: `node tools/ringSound.mjs`. The result is kept in the repository.
import { writeFileSync } from "node:fs";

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

const samples = Int16Array.from({ length: SAMPLES_PER_SECOND * LENGTH_SECONDS }, (_, index) => {
  const level = NOTES.reduce(
    (sum, [start, hertz]) => sum + strike(index / SAMPLES_PER_SECOND - start, hertz),
    0,
  );
  return level * 0.35 * 0x7fff;
});

// The header says: uncompressed, one channel, 16 bits.
const header = Buffer.from("RIFF....WAVEfmt \x10\0\0\0\x01\0\x01\0........\x02\0\x10\0data....", "latin1");
header.writeUInt32LE(header.length - 8 + samples.byteLength, 4);
header.writeUInt32LE(SAMPLES_PER_SECOND, 24);
header.writeUInt32LE(SAMPLES_PER_SECOND * 2, 28);
header.writeUInt32LE(samples.byteLength, 40);
writeFileSync(TARGET, Buffer.concat([header, Buffer.from(samples.buffer)]));
