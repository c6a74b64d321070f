import type { Page } from "@playwright/test";
import { median, report } from "./report";

/** A frame and a half: one was dropped. */
const LATE_MS = 25;

/** The processor time of the page's main thread, which unlike the clock does not count a busy machine. */
export async function threadClock(page: Page): Promise<() => Promise<number>> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Performance.enable");
  return async () => {
    const { metrics } = await devtools.send("Performance.getMetrics");
    return 1000 * (metrics.find(({ name }) => name === "ThreadTime")?.value ?? Number.NaN);
  };
}

/** `frames` are the lengths of a scroll's frames; `workMs` is the processor time of them all. */
export function reportFrames(subject: string, frames: readonly number[], workMs: number): void {
  const latePercent = (100 * frames.filter((ms) => ms > LATE_MS).length) / frames.length;
  report({ what: `${subject}: median frame`, value: median(frames), unit: "ms", limit: 17 });
  report({ what: `${subject}: late frames`, value: latePercent, unit: "%", limit: 5 });
  report({
    what: `${subject}: processor time a frame`,
    value: workMs / frames.length,
    unit: "ms",
    limit: 16,
  });
}
