import { expect, openHarness, test } from "../tests/e2e/fixture";
import { median, report } from "./report";

const FRAME_MS = 16.7;
const SENTENCE = "Встречаемся **в полдень** у главного входа, __не опаздывай__ и возьми ~~зонт~~ плед. ";
const DRAFT = SENTENCE.repeat(Math.ceil(4000 / SENTENCE.length));
/** Markers that open and close make the spans around them anew. */
const TYPED = "plain words and **bold** or __thin__ ones ".repeat(4);

const PLACES = { "at the end": "ControlOrMeta+End", "at the start": "ControlOrMeta+Home" };

for (const [place, goThere] of Object.entries(PLACES)) {
  test(`typing ${place} of a long styled draft`, async ({ page, context }) => {
    await openHarness(page, "composer");
    const input = page.getByRole("textbox");
    await input.tap();
    await page.keyboard.insertText(DRAFT);
    await page.keyboard.press(goThere);

    // The processor time of all that the page's thread does from the key to the drawn frame:
    // script, style, layout and paint. Waiting for a core on a busy machine is not counted.
    const devTools = await context.newCDPSession(page);
    await devTools.send("Performance.enable", { timeDomain: "threadTicks" });
    async function busyMsAfterFrame(): Promise<number> {
      await devTools.send("Runtime.evaluate", {
        expression: "new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)))",
        awaitPromise: true,
      });
      const { metrics } = await devTools.send("Performance.getMetrics");
      return (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN) * 1000;
    }

    const times: number[] = [];
    for (const key of TYPED) {
      const before = await busyMsAfterFrame();
      await page.keyboard.press(key);
      times.push((await busyMsAfterFrame()) - before);
    }
    expect(await input.textContent()).toBe(place === "at the end" ? DRAFT + TYPED : TYPED + DRAFT);

    const what = `a keystroke ${place} of ${DRAFT.length} styled characters`;
    const slow = times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.95)] ?? Number.NaN;
    report({ what: `${what}, median`, value: median(times), unit: "ms", limit: FRAME_MS });
    report({ what: `${what}, 95th percentile`, value: slow, unit: "ms", limit: FRAME_MS });
  });
}
