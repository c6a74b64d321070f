/*
 * Checks that message history survives an app that stops halfway through a write or a deletion.
 * Each step runs in freshly loaded modules, so what a later step finds comes from storage and not
 * from memory left by the step before.
 */
import { afterEach, expect, it, vi } from "vitest";

async function restart() {
  // Without the reset, import would hand back the modules already loaded, with their state, and
  // nothing would have been restarted.
  vi.resetModules();
  return {
    ...(await import("./support/interruptedBatch")),
    ...(await import("./support/interruptedDeletion")),
  };
}

afterEach(async () => (await import("../src/platform/testing")).testPlatform.reset());

it("stores a write whole or not at all when the app is killed", async () => {
  await (await restart()).killWhileWriting("kept", "after the commit");
  await (await restart()).killWhileWriting("lost", "before the commit");

  const app = await restart();
  expect(await Promise.all(["kept", "lost"].map(app.tracesOf))).toEqual([
    { messages: 50, found: 50, unread: 50, ingested: true, searchReady: true },
    { messages: 0, found: 0, unread: 0, ingested: false, searchReady: true },
  ]);
});

it.each([
  ["a kill", "killWhileErasing"],
  ["a sign-out", "signOutWhileErasing"],
] as const)("goes on with a deletion after %s, and loses and doubles nothing", async (_, leave) => {
  await (await restart())[leave]();

  const app = await restart();
  const kept = { window: ["meanwhile"], found: ["meanwhile", "untouched"], unread: 1 };
  expect(await app.tracesOfDeletion()).toEqual({ ...kept, isErasing: true });
  // The deletion is still under way at the first look, and polling lets it finish while the kept
  // messages must stay the same.
  await expect.poll(app.tracesOfDeletion, { timeout: 20_000 }).toEqual({ ...kept, isErasing: false });
  expect(await app.rowsInFile()).toEqual({ messages: 2, indexed: 2, mergesItself: 1 });
});
