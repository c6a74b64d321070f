/*
 * Makes an MP4 file in the browser, with drawn frames and a computed tone, and returns it as
 * base64 text. Everything is encoded into a buffer in memory. The order matters: tracks and tags
 * are declared before the output starts, samples follow, and the buffer is there to read after
 * finalizing.
 */
import { AudioBufferSource, BufferTarget, CanvasSource, Mp4OutputFormat, Output, Quality } from "mediabunny";
import { toBase64 } from "../../../src/platform/base64";

export interface VideoRecipe {
  width: number;
  height: number;
  seconds: number;
  /** Bits a second. */
  bitrate: number;
  /** This goes into the file's tags, where a camera puts the place. */
  comment: string;
}

const FRAMES_A_SECOND = 15;
const SAMPLE_RATE = 48_000;
const SPECKS_A_FRAME = 3000;

/** Films a hue that turns with the time, with a swelling tone. Specks keep the encoder from saving bits. */
export async function filmVideo({ width, height, seconds, bitrate, comment }: VideoRecipe): Promise<string> {
  const canvas = new OffscreenCanvas(width, height);
  const ctx = canvas.getContext("2d")!;
  const picture = new CanvasSource(canvas, {
    codec: "avc",
    quality: new Quality({ bitrate }),
    keyFrameInterval: 1,
  });
  const sound = new AudioBufferSource({ codec: "opus", quality: new Quality({ bitrate: 64_000 }) });
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() });
  output.addVideoTrack(picture, { frameRate: FRAMES_A_SECOND });
  output.addAudioTrack(sound);
  output.setMetadataTags({ comment });
  await output.start();

  // Two seconds make 30 frames, and the hue goes from 200 to 316.
  for (let frame = 0; frame < seconds * FRAMES_A_SECOND; frame++) {
    ctx.fillStyle = `hsl(${200 + 4 * frame} 60% 45%)`;
    ctx.fillRect(0, 0, width, height);
    for (let speck = 0; speck < SPECKS_A_FRAME; speck++) {
      ctx.fillStyle = `hsl(${speck} 80% 70%)`;
      ctx.fillRect(Math.random() * width, Math.random() * height, 5, 5);
    }
    // Times are in seconds: frame 3 starts at 0.2. Waiting here lets the encoder keep pace with
    // the drawing.
    await picture.add(frame / FRAMES_A_SECOND, 1 / FRAMES_A_SECOND);
  }
  const length = seconds * SAMPLE_RATE;
  const tone = new AudioBuffer({ length, sampleRate: SAMPLE_RATE });
  // The loudness climbs evenly from 0 towards 1. A step of 1/20 radian a sample at 48,000 samples
  // a second is a tone of about 382 Hz.
  tone.copyToChannel(
    Float32Array.from({ length }, (_, at) => (at / length) * Math.sin(at / 20)),
    0,
  );
  await sound.add(tone);
  await output.finalize();
  return toBase64(new Uint8Array(output.target.buffer!));
}
