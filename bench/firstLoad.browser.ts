// A first visit, over a mobile line and on a slow phone.
import { test } from "../tests/e2e/fixture";
import { loadForTheFirstTime, MAX_FIRST_LOAD_BYTES } from "../tests/e2e/steps/firstLoad";
import { median, report } from "./report";

const RUNS = 5;
/**
 * The devtools protocol counts bytes per second: 9 Mbit/s become 1,125,000.
 */
const MBIT = 1_000_000 / 8;
const FOUR_G = { offline: false, latency: 170, downloadThroughput: 9 * MBIT, uploadThroughput: 1.5 * MBIT };

test("the first load", async ({ newPhone, backend }) => {
  const loads = [];
  while (loads.length < RUNS) {
    // A new phone for each run. The line and the processor are slowed before the page loads, so
    // the whole load is subject to them.
    const page = await newPhone();
    const browser = await page.context().newCDPSession(page);
    await browser.send("Network.enable");
    await browser.send("Network.emulateNetworkConditions", FOUR_G);
    await browser.send("Emulation.setCPUThrottlingRate", { rate: 4 });
    loads.push(await loadForTheFirstTime(page, backend.origin));
    await page.close();
  }
  // The largest transfer of the five runs is held against the limit, whereas the time below is
  // their median, which one slow run does not move.
  report({
    what: "first load: transferred until the sign-in form",
    value: Math.max(...loads.map(({ bytes }) => bytes)) / 1000,
    unit: "kB",
    limit: MAX_FIRST_LOAD_BYTES / 1000,
  });
  report({
    what: "first load: to the form at 9 Mbit/s, 170 ms, processor 4 times slower",
    value: median(loads.map(({ ms }) => ms)),
    unit: "ms",
    limit: 3000,
  });
});
