import type { Page } from "@playwright/test";
import { LATE_MS } from "./frames";

/** The share, in per cent, of the frames that came late while `act` ran. */
export async function lateFramesDuring(page: Page, act: () => Promise<unknown>): Promise<number> {
  const watch = await page.evaluateHandle(() => {
    const watch = { times: [] as number[], isOver: false };
    requestAnimationFrame(function note(time) {
      watch.times.push(time);
      if (!watch.isOver) requestAnimationFrame(note);
    });
    return watch;
  });
  await act();
  const times = await watch.evaluate((watch) => Object.assign(watch, { isOver: true }).times);
  return (
    (100 * times.filter((time, index) => time - (times[index - 1] ?? time) > LATE_MS).length) / times.length
  );
}
