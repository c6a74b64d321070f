import { openHarness, test } from "../tests/e2e/fixture";
import type * as History from "../tests/e2e/harness/history.harness";
import { report } from "./report";

// With a profile on disk, as a user has. The tests' own contexts are private windows, whose files lie in
// another process's memory and cost a message for every page of the database.
test("measures a history of 1000 conversations in Chromium", async ({
  playwright,
  launchOptions,
  baseURL,
}) => {
  const context = await playwright.chromium.launchPersistentContext("", { ...launchOptions, baseURL });
  try {
    const harness = await openHarness<typeof History>(await context.newPage(), "history");
    for (const figure of await harness.evaluate(({ measureHistory }) => measureHistory(1000))) {
      report({ ...figure, what: `Chromium, ${figure.what}` });
    }
  } finally {
    await context.close();
  }
});
