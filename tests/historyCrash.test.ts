import { expect, it, vi } from "vitest";

function restart() {
  vi.resetModules();
  return import("./support/interruptedBatch");
}

it("stores a write whole or not at all when the app is killed", async () => {
  await (await restart()).killWhileWriting("kept", "after the commit");
  await (await restart()).killWhileWriting("lost", "before the commit");

  const app = await restart();
  expect(await Promise.all(["kept", "lost"].map(app.tracesOf))).toEqual([
    { messages: 50, found: 50, unread: 50, ingested: true, searchReady: true },
    { messages: 0, found: 0, unread: 0, ingested: false, searchReady: true },
  ]);
  (await import("../src/platform/testing")).testPlatform.reset();
});
