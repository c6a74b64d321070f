/*
 * Takes the history measurements inside a Chromium page, through a harness, and reports them here
 * under a prefix that names the browser.
 */
import { openHarness } from "../tests/e2e/fixture";
import type * as History from "../tests/e2e/harness/history.harness";
import { test } from "./fixture";
import { report } from "./report";

test("measures a history of 1000 conversations in Chromium", async ({ page }) => {
  const harness = await openHarness<typeof History>(page, "history");
  for (const figure of await harness.evaluate(({ measureHistory }) => measureHistory(1000))) {
    report({ ...figure, what: `Chromium, ${figure.what}` });
  }
});
