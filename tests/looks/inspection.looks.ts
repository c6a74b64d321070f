/*
 * Tests the inspection itself on a sample page whose faults are known, by running it in the
 * browser and comparing its whole list of findings.
 */
import { expect, openHarness, test } from "../e2e/fixture";
import type * as LooksHarness from "../e2e/harness/looks.harness";

/** Each fault beside a sound twin that must not be reported. */
const SAMPLE = `
  <p style="width: 60px; overflow: hidden; white-space: nowrap; text-overflow: ellipsis">too long a line</p>
  <p style="width: 60px; overflow: hidden; display: -webkit-box; -webkit-box-orient: vertical; -webkit-line-clamp: 1">too many lines</p>
  <p style="width: 60px; overflow-wrap: break-word">Unbreakable</p>
  <p style="width: 60px; overflow: auto; white-space: nowrap">a line that scrolls</p>
  <input aria-label="field" placeholder="too long a hint" style="width: 60px; height: 44px">
  <button style="width: 30px; height: 44px">a</button>
  <button style="width: 30px; height: 30px; position: relative"><i data-touch-area style="position: absolute; inset: -10px"></i>b</button>
  <div><button data-testid="mute" style="width: 44px; height: 44px"></button></div>
  <p style="color: #999">faint</p>
  <p style="position: relative"><i style="position: absolute; inset: 0; background: #000"></i><b style="position: relative; color: #fff">lit</b></p>`;

test("the inspection finds the faults of a sample page, and nothing else", async ({ page }) => {
  const app = await openHarness<typeof LooksHarness>(page, "looks");
  const findings = await app.evaluate(async ({ speak, inspect }, sample) => {
    await speak("en");
    const style =
      "position: fixed; inset: 0; padding: 20px; background: #fff; color: #000; color-scheme: light";
    // The sample replaces the page inside a modal layer with fixed colours, so neither the app's
    // own content nor a dark theme can add findings or change a ratio.
    document.body.innerHTML = `<div aria-modal="true" style="${style}">${sample}</div>`;
    return inspect();
  }, SAMPLE);

  // The comparison is exact in order and number, so a false alarm fails the test just like a
  // missed fault. The twins stay out for a reason each: the scrolling line can be read in full,
  // the touch area of button b reaches 30 + 10 + 10 = 50 pixels, and the white text lies on a
  // black sibling.
  expect(findings.map(({ kind, subject }) => `${kind}: ${subject}`)).toEqual([
    "cut text: “too long a line”",
    "cut text: “too many lines”",
    "cut text: “Unbreakable”, broken over two lines",
    "cut text: “too long a hint”, a placeholder",
    "small target: button “a”",
    "weak contrast: 2.84:1, #999999 on #ffffff",
    "no name: button “mute”",
  ]);
});
