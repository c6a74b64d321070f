import { expect, openHarness, test } from "../tests/e2e/fixture";
import { median, report } from "./report";

const FRAME_MS = 16.7;
const SENTENCE = "Встречаемся **в полдень** у главного входа, __не опаздывай__ и возьми ~~зонт~~ плед. ";
const DRAFT = SENTENCE.repeat(Math.ceil(4000 / SENTENCE.length));
/** Markers that open and close make the spans around them anew. */
const TYPED = "plain words and **bold** or __thin__ ones ".repeat(4);

const CASES = [
  { place: "in a short draft", draft: SENTENCE, atEnd: true },
  { place: `at the end of ${DRAFT.length} styled characters`, draft: DRAFT, atEnd: true },
  // The draft is one paragraph, so a marker opened here pairs all those behind it anew.
  { place: `at the start of ${DRAFT.length} styled characters`, draft: DRAFT, atEnd: false },
];

for (const { place, draft, atEnd } of CASES) {
  test(`typing ${place}`, async ({ page, context }) => {
    await openHarness(page, "composer");
    const input = page.getByRole("textbox");
    await input.tap();
    await page.keyboard.insertText(draft);
    await page.keyboard.press(atEnd ? "ControlOrMeta+End" : "ControlOrMeta+Home");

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
    expect(await input.textContent()).toBe(atEnd ? draft + TYPED : TYPED + draft);

    const what = `a keystroke ${place}`;
    const slow = times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.95)] ?? Number.NaN;
    report({ what: `${what}, median`, value: median(times), unit: "ms", limit: FRAME_MS });
    report({ what: `${what}, 95th percentile`, value: slow, unit: "ms", limit: FRAME_MS });
  });
}
