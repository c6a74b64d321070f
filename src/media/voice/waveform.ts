/** An amplitude up to this is silence, and is not scaled up. */
const SILENT_AMPLITUDE = 0.000001;
const LOWEST_PSEUDO_BAR = 0.18;
const PSEUDO_BAR_RANGE = 0.82;

/** Averages the values into bars. With fewer values than bars, neighbouring bars repeat a value. */
export function resampleWave(values: readonly number[], bars: number): number[] {
  if (values.length === 0) return [];
  return Array.from({ length: bars }, (_, bar) => {
    const from = Math.floor((bar * values.length) / bars);
    const to = Math.max(from + 1, Math.floor(((bar + 1) * values.length) / bars));
    return values.slice(from, to).reduce((sum, value) => sum + value, 0) / (to - from);
  });
}

/** Scales the values so that the largest becomes 1. */
export function normalizeWave(values: readonly number[]): number[] {
  const largest = values.reduce((most, value) => Math.max(most, value), 0);
  return values.map((value) => (largest <= SILENT_AMPLITUDE ? 0 : Math.max(0, value / largest)));
}

export function meteringToWave(levelsDb: readonly number[], bars: number): number[] {
  const amplitudes = levelsDb.map((level) => 10 ** (Math.min(level, 0) / 20));
  return normalizeWave(resampleWave(amplitudes, bars));
}

/** Bars for a sound of which nothing is known. Every device draws the same ones for the same key. */
export function pseudoWaveform(key: string, bars: number): number[] {
  const draws = Array.from({ length: bars }, mulberry32(fnv1a(key)));
  return draws.map((own, bar) => {
    const smoothed = ((draws[bar - 1] ?? own) + 2 * own + (draws[bar + 1] ?? own)) / 4;
    return LOWEST_PSEUDO_BAR + smoothed * PSEUDO_BAR_RANGE;
  });
}

function fnv1a(text: string): number {
  let hash = 2166136261;
  for (let unit = 0; unit < text.length; unit++) hash = Math.imul(hash ^ text.charCodeAt(unit), 16777619);
  return hash >>> 0;
}

function mulberry32(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 1831565813) | 0;
    const first = Math.imul(state ^ (state >>> 15), state | 1);
    const second = (first + Math.imul(first ^ (first >>> 7), first | 61)) ^ first;
    return ((second ^ (second >>> 14)) >>> 0) / 2 ** 32;
  };
}
