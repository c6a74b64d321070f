import type { Page } from "@playwright/test";
import type { Point } from "../../../src/media/editor/document/geometry";

/** The points of a straight way through the corners. */
export function way(corners: Point[], stepsPerLeg = 4): Point[] {
  return corners.flatMap((to, index) => {
    const from = corners[index - 1];
    if (!from) return [to];
    return Array.from({ length: stepsPerLeg }, (_, step) => {
      const share = (step + 1) / stepsPerLeg;
      return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
    });
  });
}

/** The ways of two fingers that lie opposite each other and turn about the centre. */
export function twist(
  { x, y }: Point,
  degrees: number,
  fromRadius: number,
  toRadius = fromRadius,
  steps = 6,
): Point[][] {
  return [0, Math.PI].map((start) =>
    Array.from({ length: steps + 1 }, (_, step) => {
      const angle = start + ((degrees * Math.PI) / 180) * (step / steps);
      const radius = fromRadius + ((toRadius - fromRadius) * step) / steps;
      return { x: x + radius * Math.cos(angle), y: y + radius * Math.sin(angle) };
    }),
  );
}

/** Real fingers, each along its own way. `beforeLift` runs while they rest at the end. */
export async function touch(page: Page, ways: Point[][], beforeLift?: () => Promise<unknown>): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  for (const step of ways[0]!.keys()) {
    const touchPoints = ways.map((points, id) => ({ ...points[step]!, id }));
    await devtools.send("Input.dispatchTouchEvent", {
      type: step === 0 ? "touchStart" : "touchMove",
      touchPoints,
    });
  }
  // The browser hands moves to the page with its next frame.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  await beforeLift?.();
  // The session ends with the page: detaching it would tell an offline page that it is online.
  await devtools.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
}

export const swipe = (page: Page, ...corners: Point[]) => touch(page, [way(corners)]);
