/*
 * Kills the worker of the message history in the middle of its work and checks what the app finds
 * when the harness is opened again. Each restart opens the harness anew, so the expectations are
 * about what reached storage and not about what was in memory.
 */
import { expect, openHarness, test } from "./fixture";
import type * as History from "./harness/history.harness";

test("a write whose worker is killed is stored whole or not at all", async ({ page }) => {
  const restart = () => openHarness<typeof History>(page, "history");

  await (await restart()).evaluate((app) => app.killWhileWriting("kept", "after the commit"));
  await (await restart()).evaluate((app) => app.killWhileWriting("lost", "before the commit"));

  // The traces come in the order of the names: all 50 messages for the write that was committed,
  // none for the other. The search must be ready in both cases.
  expect(await (await restart()).evaluate((app) => Promise.all(["kept", "lost"].map(app.tracesOf)))).toEqual([
    { messages: 50, found: 50, unread: 50, ingested: true, searchReady: true },
    { messages: 0, found: 0, unread: 0, ingested: false, searchReady: true },
  ]);
});

test("a deletion whose worker is killed goes on after the restart", async ({ page }) => {
  const restart = () => openHarness<typeof History>(page, "history");
  await (await restart()).evaluate((app) => app.killWhileErasing());

  const app = await restart();
  const traces = () => app.evaluate((app) => app.tracesOfDeletion());
  const kept = { window: ["meanwhile"], found: ["meanwhile", "untouched"], unread: 1 };
  // The remaining messages must already read correctly while the erasing still runs. The rows in
  // the file are counted after the poll, when it has ended.
  expect(await traces()).toEqual({ ...kept, isErasing: true });
  await expect.poll(traces, { timeout: 60_000 }).toEqual({ ...kept, isErasing: false });
  expect(await app.evaluate((app) => app.rowsInFile())).toEqual({ messages: 2, indexed: 2, mergesItself: 1 });
});
