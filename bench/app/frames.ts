import type { Locator, Page } from "@playwright/test";

/** A frame and a half: one was dropped. */
export const LATE_MS = 25;
const FLING_FRAMES = 600;
/** A hard fling: about three screens a second. */
export const POINTS_A_FRAME = 40;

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
    at: new Promise<number>((lifted) => addEventListener("touchend", (e) => lifted(e.timeStamp), { once: true })),
  }));
  const box = (await target.boundingBox())!;
  const [shownAt] = await Promise.all([
    page.evaluate(paintedAt, sight),
    page.touchscreen.tap(box.x + box.width / 2, box.y + box.height / 2),
  ]);
  return shownAt - (await lift.evaluate(({ at }) => at));
}

export interface FlingFrame {
  ms: number;
  /** How far the scroll went; less than was asked for at the end of what is loaded. */
  scrolled: number;
  /** How far the rows moved beyond that. */
  jump: number;
  /** No row was drawn at the edge that the scroll was heading for. */
  blank: boolean;
}

/** Scrolls by `step` in every frame, and looks at the rows after each has been painted. */
export function fling(list: Locator, rowTestId: string, step: number): Promise<FlingFrame[]> {
  return list.evaluate(
    async (list, { count, step, selector }) => {
      const { top, bottom } = list.getBoundingClientRect();
      const topOf = (row: Element) => row.getBoundingClientRect().top;
      const frames: FlingFrame[] = [];
      let held: { row: Element; top: number } | undefined;
      let last = await new Promise(requestAnimationFrame);
      while (frames.length < count) {
        const before = list.scrollTop;
        list.scrollTop += step;
        const scrolled = list.scrollTop - before;
        const time = await new Promise(requestAnimationFrame);
        await new Promise((painted) => setTimeout(painted));

        const jump = held?.row.isConnected ? topOf(held.row) - held.top + scrolled : 0;
        const boxes = [...list.querySelectorAll(selector)].map((row) => ({ row, box: row.getBoundingClientRect() }));
        const shown = boxes.filter(({ box }) => box.bottom > top && box.top < bottom);
        const edge = step < 0 ? top : bottom;
        const blank = !shown.some(({ box }) => box.top - 80 < edge && edge < box.bottom + 80);
        const middle = shown.find(({ box }) => box.bottom > (top + bottom) / 2);
        held = middle && { row: middle.row, top: middle.box.top };
        frames.push({ ms: time - last, scrolled, jump, blank });
        last = time;
      }
      return frames;
    },
    { count: FLING_FRAMES, step, selector: `[data-testid=${rowTestId}]` },
  );
}
