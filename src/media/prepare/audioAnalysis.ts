/*
 * Turns a sound file into levels and a spectrum for display, and into rounded levels for the
 * envelope. A request looks first in the memory map, then in the file beside the sound, and only
 * then decodes. Both the stored and the fresh result pass the same check, so callers get a
 * well-formed analysis or null.
 */
import { analysisPathOf } from "../../chatdata/files/mediaDirectory";
import { isFiniteNumber, isList } from "../../content/envelope/members";
import { isRecord, parseJson } from "../../foundation/json";
import { AudioAnalyzer } from "../../platform/audioAnalyzer";
import { readText, writeText } from "../../platform/files";
import { clampFraction } from "../../uikit/indicators/fraction";
import { sweptIfWiped } from "../stillWanted";

export interface AudioAnalysis {
  waveform: number[];
  bands: number;
  frameMs: number;
  spectro: unknown[];
}

const BARS = 30;
const BANDS = 12;
const FRAMES = 240;

/** A failure is remembered too, so a broken file is not decoded at every showing. */
const analyses = new Map<string, Promise<AudioAnalysis | null>>();

/** Never fails. The result is kept in a file beside the sound. */
export function getAudioAnalysis(path: string): Promise<AudioAnalysis | null> {
  // The promise is stored before it settles, so callers that come meanwhile share one decoding.
  const analysis = analyses.get(path) ?? sweptIfWiped(() => analyze(path));
  analyses.set(path, analysis);
  return analysis;
}

export async function computeWaveformForEnvelope(path: string): Promise<number[] | undefined> {
  const analysis = await getAudioAnalysis(path);
  return analysis ? toEnvelopeLevels(analysis.waveform) : undefined;
}

export function toEnvelopeLevels(levels: readonly number[]): number[] {
  // Levels are cut to 0..1 and kept to two decimals: 0.126 becomes 0.13, 1.4 becomes 1.
  return levels.map((level) => Math.round(clampFraction(level) * 100) / 100);
}

async function analyze(path: string): Promise<AudioAnalysis | null> {
  const cachePath = analysisPathOf(path);
  // A missing, unreadable or malformed file counts as no result, and the sound is decoded anew.
  const cached = checked(parseJson(await readText(cachePath).catch(() => undefined)));
  if (cached) return cached;
  try {
    // Without the native module this is undefined, which the check turns into null.
    const analysis = checked(await AudioAnalyzer.get()?.analyze(path, BARS, BANDS, FRAMES));
    if (!analysis) return null;
    // A result that cannot be saved is still returned; the next run then decodes again.
    await writeText(cachePath, JSON.stringify(analysis)).catch((error) =>
      console.warn("[media] анализ аудио не сохранён:", error),
    );
    return analysis;
  } catch (error) {
    console.warn(`[media] анализ аудио не удался (${path}):`, error);
    return null;
  }
}

function checked(value: unknown): AudioAnalysis | undefined {
  if (!isRecord(value)) return undefined;
  const { waveform, bands, frameMs, spectro } = value;
  // An empty waveform is refused, and so is one with a single value that is not a finite number.
  if (!isList(waveform) || waveform.length === 0 || !waveform.every(isFiniteNumber)) return undefined;
  if (!isFiniteNumber(bands) || !isFiniteNumber(frameMs) || !isList(spectro)) return undefined;
  return bands > 0 && frameMs > 0 ? { waveform, bands, frameMs, spectro } : undefined;
}
