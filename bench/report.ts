export interface Figure {
  what: string;
  value: number;
  unit: string;
  /** The figure should stay at or below this. */
  limit?: number;
  /** The figure should reach this. */
  atLeast?: number;
}

/** Prints one line of a measurement. A missed limit is marked, not thrown: machines differ. */
export function report({ what, value, unit, limit, atLeast }: Figure): void {
  const figure = `${value.toFixed(value < 10 ? 2 : 0)} ${unit}`;
  let verdict = "";
  if (limit !== undefined) verdict = `${value <= limit ? "within" : "OVER"} ${limit} ${unit}`;
  if (atLeast !== undefined) verdict = `${value >= atLeast ? "reaches" : "UNDER"} ${atLeast} ${unit}`;
  process.stdout.write(`${what.padEnd(72)}${figure.padStart(16)}   ${verdict}\n`);
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

/** The median time of `runs` calls, in milliseconds. */
export async function medianMs(runs: number, run: (round: number) => unknown): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < runs; round++) {
    const startedAt = performance.now();
    await run(round);
    times.push(performance.now() - startedAt);
  }
  return median(times);
}
