export interface Figure {
  what: string;
  value: number;
  unit: string;
  /** The figure should stay at or below this. */
  limit?: number;
  /** The figure should reach this. */
  atLeast?: number;
}

/** Adds a line to the table of figures. A missed limit is marked, not thrown: machines differ. */
export function report({ what, value, unit, limit, atLeast }: Figure): void {
  const figure = `${value.toFixed(value < 10 ? 2 : 0)} ${unit}`;
  let verdict = "";
  if (limit !== undefined) verdict = `${value <= limit ? "within" : "OVER"} ${limit} ${unit}`;
  if (atLeast !== undefined) verdict = `${value >= atLeast ? "reaches" : "UNDER"} ${atLeast} ${unit}`;
  const line = `${what.padEnd(80)}${figure.padStart(16)}   ${verdict}\n`;
  process.stdout.write(line);
  // Not imported: pages load this file too, for its medians.
  const { appendFileSync } = process.getBuiltinModule("node:fs");
  if (process.env.FIGURES_FILE) appendFileSync(process.env.FIGURES_FILE, line);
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
