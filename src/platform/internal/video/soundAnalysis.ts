import { AudioSampleSink, type Input } from "mediabunny";
import type { OnProgress } from "../workers/protocol";

export interface AnalysisShape {
  bars: number;
  bands: number;
  frames: number;
}

export interface SoundAnalysis {
  /** The loudness of each bar; the loudest is 1. */
  waveform: number[];
  bands: number;
  frameMs: number;
  /** The strength of each band, from low to high, for each frame; the strongest of all is 1. */
  spectro: number[][];
}

interface Excerpt {
  samples: Float32Array;
  sampleRate: number;
}

/** A small file can hold hours of sound, so only the first two seconds or so of each bar are decoded. */
const EXCERPT_SAMPLES = 96_000;
const BAND_WINDOW_SAMPLES = 256;
const LOWEST_BAND_HZ = 150;
const HIGHEST_BAND_HZ = 4000;

export async function analyzeSound(
  input: Input,
  shape: AnalysisShape,
  onProgress: OnProgress,
): Promise<SoundAnalysis> {
  const track = await input.getPrimaryAudioTrack();
  if (!track) throw new Error("The file has no sound.");
  const sink = new AudioSampleSink(track);
  const barSeconds = (await track.computeDuration()) / shape.bars;
  const framesPerBar = Math.ceil(shape.frames / shape.bars);
  const loudness: number[] = [];
  const frames: number[][] = [];

  for (let bar = 0; bar < shape.bars; bar++) {
    onProgress(bar / shape.bars);
    const { samples, sampleRate } = await excerptOf(sink, bar * barSeconds, (bar + 1) * barSeconds);
    loudness.push(Math.sqrt(samples.reduce((sum, value) => sum + value ** 2, 0) / (samples.length || 1)));
    for (let frame = 0; frame < framesPerBar; frame++) {
      const start = Math.floor((frame * samples.length) / framesPerBar);
      const window = samples.subarray(start, start + BAND_WINDOW_SAMPLES);
      frames.push(bandsOf({ samples: window, sampleRate }, shape.bands));
    }
  }

  const strongest = Math.max(...frames.flat());
  return {
    waveform: relativeTo(Math.max(...loudness), loudness),
    bands: shape.bands,
    frameMs: (barSeconds * 1000) / framesPerBar,
    spectro: frames.map((bands) => relativeTo(strongest, bands)),
  };
}

/** Takes the first channel only. */
async function excerptOf(sink: AudioSampleSink, fromSeconds: number, toSeconds: number): Promise<Excerpt> {
  const samples = new Float32Array(EXCERPT_SAMPLES);
  let length = 0;
  let sampleRate = 1;
  for await (const piece of sink.samples(fromSeconds, toSeconds)) {
    const frameCount = Math.min(piece.numberOfFrames, samples.length - length);
    piece.copyTo(samples.subarray(length), { planeIndex: 0, format: "f32-planar", frameCount });
    length += frameCount;
    sampleRate = piece.sampleRate;
    piece.close();
    if (length === samples.length) break;
  }
  return { samples: samples.subarray(0, length), sampleRate };
}

/** The bands lie evenly apart in pitch, and each is one term of the Fourier transform. */
function bandsOf({ samples, sampleRate }: Excerpt, bands: number): number[] {
  return Array.from({ length: bands }, (_, band) => {
    const hertz = LOWEST_BAND_HZ * (HIGHEST_BAND_HZ / LOWEST_BAND_HZ) ** (band / (bands - 1));
    const step = (2 * Math.PI * hertz) / sampleRate;
    const along = (wave: (angle: number) => number) =>
      samples.reduce((sum, value, index) => sum + value * wave(step * index), 0);
    return Math.hypot(along(Math.cos), along(Math.sin));
  });
}

function relativeTo(peak: number, values: number[]): number[] {
  return values.map((value) => (peak > 0 ? Math.round((100 * value) / peak) / 100 : 0));
}
