import { expect, openHarness, test } from "./fixture";
import type * as History from "./harness/history.harness";

test("a write whose worker is killed is stored whole or not at all", async ({ page }) => {
  const restart = () => openHarness<typeof History>(page, "history");

  await (await restart()).evaluate((app) => app.killWhileWriting("kept", "after the commit"));
  await (await restart()).evaluate((app) => app.killWhileWriting("lost", "before the commit"));

  expect(await (await restart()).evaluate((app) => Promise.all(["kept", "lost"].map(app.tracesOf)))).toEqual([
    { messages: 50, found: 50, unread: 50, ingested: true, searchReady: true },
    { messages: 0, found: 0, unread: 0, ingested: false, searchReady: true },
  ]);
});
