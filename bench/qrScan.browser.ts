/*
 * Times how long the scanner stays open when a QR code is already in front of the camera. A
 * screenshot of a tablet's screen becomes the camera's picture, and a mutation observer in the
 * page notes when the scanner's dialog comes and goes. Five runs give a median and a slowest
 * figure.
 */
import { button, newPerson, signUp } from "../tests/e2e/steps/account";
import { testWithCamera as test } from "../tests/e2e/steps/camera";
import { openDevices, openTablet } from "../tests/e2e/steps/devices";
import { median, report } from "./report";

const RUNS = 5;

/** Runs in the page: the time from the scanner's opening, before the camera starts, to its closing. */
function scannerLifeMs(): Promise<number> {
  return new Promise((resolve) => {
    let openedAt: number | undefined;
    const observer = new MutationObserver(() => {
      // Later mutations leave the first opening time in place, and those before the opening match
      // neither branch.
      if (document.querySelector("dialog.scanner")) openedAt ??= performance.now();
      else if (openedAt !== undefined) {
        observer.disconnect();
        resolve(performance.now() - openedAt);
      }
    });
    observer.observe(document.body, { childList: true, subtree: true });
  });
}

test("reading a tablet's QR code", async ({ page, backend, newPhone, camera }) => {
  await signUp(page, backend, newPerson("Anna"));
  await openDevices(page);
  const tablet = await newPhone();
  await openTablet(tablet);
  await camera.pointAt(await tablet.screenshot());
  await tablet.close();

  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    await button(page, "Link device").click();
    // The observer must be in place before the click, or a dialog already open would go unnoticed
    // until the next mutation.
    const [ms] = await Promise.all([page.evaluate(scannerLifeMs), button(page, "Scan QR code").click()]);
    times.push(ms);
    // The button shows that the scan led to a result; cancelling leaves the page ready for another
    // run.
    await button(page, "Link").waitFor();
    await button(page, "Cancel").click();
  }
  report({
    what: "A QR code in view is read, with the camera's start: median",
    value: median(times),
    unit: "ms",
    limit: 1000,
  });
  report({
    what: "A QR code in view is read, with the camera's start: slowest",
    value: Math.max(...times),
    unit: "ms",
    limit: 1000,
  });
});
