import { availableParallelism, loadavg } from "node:os";
import { report } from "../report";

export const BACKLOG = 10_000;

/** The other side answers after so many. An answer costs a step of the ratchet, which would hide all else. */
export const MESSAGES_IN_A_ROW = 10;

export const sampleTexts = (count: number) =>
  Array.from({ length: count }, (_, n) => `Встречаемся в полдень у главного входа, ряд ${n}`);

export async function secondsOf(run: () => Promise<unknown>): Promise<number> {
  const startedAt = performance.now();
  await run();
  return (performance.now() - startedAt) / 1000;
}

export function reportRate(what: string, count: number, seconds: number): void {
  report({ what: `${what} (${load()})`, value: count / seconds, unit: "a second" });
}

export function reportSeconds(what: string, seconds: number): void {
  report({ what: `${what} (${load()})`, value: seconds, unit: "s" });
}

const load = () => `load ${loadavg()[0]?.toFixed(0)} on ${availableParallelism()} cores`;
