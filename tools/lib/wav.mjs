import { writeFileSync } from "node:fs";

/** Writes a sound of one channel. `levelAt` gives its level, from -1 to 1, at a time in seconds. */
export function writeWav(target, { samplesPerSecond, seconds }, levelAt) {
  const samples = Int16Array.from(
    { length: Math.round(samplesPerSecond * seconds) },
    (_, index) => levelAt(index / samplesPerSecond) * 0x7fff,
  );
  // The header says: uncompressed, one channel, 16 bits.
  const header = Buffer.from("RIFF....WAVEfmt \x10\0\0\0\x01\0\x01\0........\x02\0\x10\0data....", "latin1");
  header.writeUInt32LE(header.length - 8 + samples.byteLength, 4);
  header.writeUInt32LE(samplesPerSecond, 24);
  header.writeUInt32LE(samplesPerSecond * 2, 28);
  header.writeUInt32LE(samples.byteLength, 40);
  writeFileSync(target, Buffer.concat([header, Buffer.from(samples.buffer)]));
}
