import type { Locator, Page } from "@playwright/test";

/** A frame and a half: one was dropped. */
export const LATE_MS = 25;
/** A day's divider fits in between two rows. */
const MAX_ROW_GAP = 80;

/** The processor time of the page's main thread, which unlike the clock does not count a busy machine. */
export async function threadClock(page: Page): Promise<() => Promise<number>> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Performance.enable");
  return async () => {
    const { metrics } = await devtools.send("Performance.getMetrics");
    return 1000 * (metrics.find(({ name }) => name === "ThreadTime")?.value ?? Number.NaN);
  };
}

export interface Sight {
  selector: string;
  text?: string;
}

/**
 * Runs in the page: the time at which the first frame was painted that shows some of such an element,
 * nothing above it being transparent.
 */
export async function paintedAt({ selector, text = "" }: Sight): Promise<number> {
  function isShown(element: Element): boolean {
    if (!element.textContent?.includes(text)) return false;
    if (element instanceof HTMLImageElement && !element.complete) return false;
    const { left, top, width } = element.getBoundingClientRect();
    const isOnScreen = width > 0 && left < innerWidth && top < innerHeight;
    return isOnScreen && element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
  }
  for (;;) {
    await new Promise(requestAnimationFrame);
    const shown = [...document.querySelectorAll(selector)].some(isShown);
    if (shown) return new Promise((painted) => setTimeout(() => painted(performance.now())));
  }
}

/** From the lifting of the finger. */
export async function tapToPaintMs(target: Locator, sight: Sight): Promise<number> {
  const page = target.page();
  await target.tap({ trial: true });
  const lift = await page.evaluateHandle(() => ({
    at: new Promise<number>((lifted) =>
      addEventListener("touchend", (e) => lifted(e.timeStamp), { once: true }),
    ),
  }));
  const box = await target.evaluate((target) => target.getBoundingClientRect());
  const [shownAt] = await Promise.all([
    page.evaluate(paintedAt, sight),
    page.touchscreen.tap(box.x + box.width / 2, box.y + box.height / 2),
  ]);
  return shownAt - (await lift.evaluate(({ at }) => at));
}

export interface ScrollFrame {
  ms: number;
  /** How far the rows moved down the screen. */
  moved: number;
  /** Somewhere in the list's height no row was drawn. */
  blank: boolean;
}

/** Looks at the rows after every frame that is painted while `scroll` runs. */
export async function watchRows(list: Locator, rowTestId: string, scroll: () => Promise<unknown>) {
  const watch = await list.evaluateHandle(
    (list, { selector, maxGap }) => {
      const { top, bottom } = list.getBoundingClientRect();
      const frames: ScrollFrame[] = [];
      const watch = { frames, isOver: false };
      let tops = new Map<Element, number>();

      function look(ms: number) {
        const shown = [...list.querySelectorAll(selector)]
          .map((row) => ({ row, box: row.getBoundingClientRect() }))
          .filter(({ box }) => box.bottom > top - maxGap && box.top < bottom + maxGap)
          .sort((a, b) => a.box.top - b.box.top);
        const gaps = shown.map(({ box }, index) => box.top - (shown[index - 1]?.box.bottom ?? top));
        gaps.push(bottom - (shown.at(-1)?.box.bottom ?? top));
        const moves = shown
          .map(({ row, box }) => box.top - (tops.get(row) ?? Number.NaN))
          .filter(Number.isFinite);
        tops = new Map(shown.map(({ row, box }) => [row, box.top]));
        frames.push({ ms, moved: moves[moves.length >> 1] ?? 0, blank: Math.max(...gaps) > maxGap });
      }

      const onFrame = (last: number) => (time: number) => {
        setTimeout(look, 0, time - last);
        if (!watch.isOver) requestAnimationFrame(onFrame(time));
      };
      requestAnimationFrame((time) => onFrame(time)(time));
      return watch;
    },
    { selector: `[data-testid=${rowTestId}]`, maxGap: MAX_ROW_GAP },
  );
  await scroll();
  return watch.evaluate((watch) => Object.assign(watch, { isOver: true }).frames);
}

/** The browser's own gesture, which scrolls beside the page's thread. A positive distance moves the rows down. */
export async function drag(page: Page, distance: number, pointsASecond: number): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Input.synthesizeScrollGesture", {
    x: 200,
    y: 400,
    yDistance: distance,
    speed: pointsASecond,
    gestureSourceType: "mouse",
  });
}
