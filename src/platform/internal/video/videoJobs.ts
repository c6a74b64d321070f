import {
  ALL_FORMATS,
  BlobSource,
  CanvasSink,
  Conversion,
  type ConversionOptions,
  Input,
  type InputVideoTrack,
  Mp4OutputFormat,
  Output,
  Quality,
  StreamTarget,
  type StreamTargetChunk,
} from "mediabunny";
import { now } from "../../clock";
import { writeDirectly } from "../files/directWrite";
import { checkPixelCount } from "../pictures/header";
import type { Jpeg } from "../pictures/pictureJobs";
import type { OnProgress } from "../workers/protocol";
import { type AnalysisShape, analyzeSound } from "./soundAnalysis";

export type VideoJobs = typeof videoJobs;

export interface VideoFacts {
  durationMs: number;
  width: number;
  height: number;
}

interface Encoding {
  file: Blob;
  to: string;
  /** Bits a second. */
  bitrate: number;
}

/** A frame is scaled down afterwards, so it should lose little. */
const FRAME_QUALITY = 0.9;
/** More often, progress would only redraw a ring that looks the same. */
const REPORT_EVERY_MS = 200;

export const videoJobs = {
  probe: (file: Blob) =>
    withInput(file, async (input): Promise<VideoFacts> => {
      const { width, height } = await pictureOf(input);
      return { width, height, durationMs: await lengthMsOf(input) };
    }),

  frame: ({ file, timeMs }: { file: Blob; timeMs: number }) =>
    withInput(file, async (input): Promise<Jpeg> => {
      const { track, width, height } = await pictureOf(input);
      // A recording's first frame often comes a little after its sound has begun.
      const seconds = Math.max(timeMs / 1000, await track.getFirstTimestamp());
      const canvas = (await new CanvasSink(track).getCanvas(seconds))?.canvas;
      if (!(canvas instanceof OffscreenCanvas)) throw new Error("The video has no frame at that time.");
      const jpeg = await canvas.convertToBlob({ type: "image/jpeg", quality: FRAME_QUALITY });
      return { width, height, bytes: new Uint8Array(await jpeg.arrayBuffer()) };
    }),

  compress: (
    { file, to, bitrate, maxSize }: Encoding & { maxSize: number },
    onProgress: OnProgress,
    signal: AbortSignal,
  ) =>
    withInput(file, async (input) => {
      const { width, height } = await pictureOf(input);
      const scale = Math.min(1, maxSize / Math.max(width, height));
      const size = { width: even(width * scale), height: even(height * scale) };
      const video = { ...size, fit: "fill", quality: new Quality({ bitrate }) } as const;
      await convert(to, { input, video }, onProgress, signal);
    }),

  /** The picture and the sound stay as they are, unless an MP4 cannot hold them. */
  copy: ({ file, to }: { file: Blob; to: string }, onProgress: OnProgress) =>
    withInput(file, async (input) => {
      await pictureOf(input);
      await convert(to, { input }, onProgress);
    }),

  /** For a recording of the browser itself: a voice, or a picture with or without sound. */
  toMp4: ({ file, to }: { file: Blob; to: string }, onProgress: OnProgress) =>
    withInput(file, (input) => convert(to, { input, video: { codec: "avc" } }, onProgress)),

  /** With `silentMs` the square loses its sound and ends after that time at the latest. */
  square: (
    { file, to, bitrate, side, silentMs }: Encoding & { side: number; silentMs?: number },
    onProgress: OnProgress,
  ) =>
    withInput(file, async (input) => {
      await pictureOf(input);
      const video = { width: side, height: side, fit: "cover", quality: new Quality({ bitrate }) } as const;
      if (silentMs === undefined) return convert(to, { input, video }, onProgress);
      const end = Math.min(silentMs, await lengthMsOf(input)) / 1000;
      return convert(to, { input, video, audio: { discard: true }, trim: { end } }, onProgress);
    }),

  analyze: ({ file, shape }: { file: Blob; shape: AnalysisShape }, onProgress: OnProgress) =>
    withInput(file, (input) => analyzeSound(input, shape, onProgress)),
};

async function withInput<T>(file: Blob, work: (input: Input) => Promise<T>): Promise<T> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  try {
    return await work(input);
  } finally {
    input.dispose();
  }
}

async function pictureOf(input: Input): Promise<{ track: InputVideoTrack; width: number; height: number }> {
  const track = await input.getPrimaryVideoTrack();
  if (!track) throw new Error("The file has no picture.");
  const size = { width: await track.getDisplayWidth(), height: await track.getDisplayHeight() };
  checkPixelCount(size);
  return { track, ...size };
}

async function lengthMsOf(input: Input): Promise<number> {
  return Math.round((await input.computeDuration()) * 1000);
}

/** Encoders take only even sides. */
function even(side: number): number {
  return Math.max(2, 2 * Math.round(side / 2));
}

function convert(
  path: string,
  options: Omit<ConversionOptions, "output">,
  onProgress: OnProgress,
  signal?: AbortSignal,
) {
  return writeDirectly(path, async (writeAt) => {
    const file = new WritableStream<StreamTargetChunk>({
      write: ({ data, position }) => writeAt(data, position),
    });
    // A write into the browser's storage takes milliseconds, and each second of sound would otherwise be two.
    const target = new StreamTarget(file, { chunked: true });
    const output = new Output({ format: new Mp4OutputFormat(), target });
    // Without empty tags the library copies the source's, with the place where it was filmed.
    const conversion = await Conversion.init({ ...options, output, tracks: "primary", tags: {} });
    // The library calls a conversion valid that loses the sound, or the picture.
    const lost = conversion.discardedTracks.find(({ reason }) => reason !== "discarded_by_user");
    if (lost) throw new Error(`The ${lost.track.type} track would be lost: ${lost.reason}.`);
    let reportedAt = 0;
    conversion.onProgress = (fraction) => {
      if (now() - reportedAt < REPORT_EVERY_MS) return;
      reportedAt = now();
      onProgress(fraction);
    };
    signal?.throwIfAborted();
    signal?.addEventListener("abort", () => void conversion.cancel());
    await conversion.execute();
  });
}
