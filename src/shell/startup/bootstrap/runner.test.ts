/*
 * Tests the bootstrap runner with small made-up steps in place of the real registry, on a scripted
 * phone with a signed-in account. The tests watch three things: the status of each step, the phase
 * in the store and the completion mark in the database. Held steps let a test stop a run midway,
 * to sign out, move the clock or start another run before letting it end.
 */
import { afterEach, expect, it, vi } from "vitest";
import { later, scriptedPhone } from "../../../../tests/support/scriptedPhone";
import type { BootstrapStep } from "./steps";

afterEach(() => vi.useRealTimers());

async function signedIn() {
  const phone = await scriptedPhone({
    async load() {
      const { closeDb } = await import("../../../chatdata/db/handle");
      // The session gets `closeDb` from the same database module that the runner's mark is kept
      // through.
      (await import("../../../session/ports")).bindSessionPorts({ closeDb });
      return {
        ...(await import("./runner")),
        ...(await import("./completionMark")),
        ...(await import("../../../session/account/bootstrapStore")),
      };
    },
  });
  await phone.signIn("anna");
  const progress = phone.useBootstrapStore.getState;
  // Keeps only id and status, so that `toEqual` can compare the whole run without `required` and
  // error texts.
  const statuses = () =>
    Object.fromEntries(Object.entries(progress().steps).map(([id, { status }]) => [id, status]));
  return { ...phone, progress, statuses };
}

function step(id: string, changes: Partial<BootstrapStep> = {}): BootstrapStep {
  return { id, required: true, run: async () => {}, ...changes };
}

/**
 * Rejects on the first call and resolves on later ones, so a retry succeeds.
 */
const failsOnce = () => vi.fn().mockRejectedValueOnce(new Error("no network")).mockResolvedValue(undefined);

/** A step that ends when the test says so. */
function heldStep(id: string, changes: Partial<BootstrapStep> = {}) {
  // `started` tells the test that the step is really running; `end` lets it finish. Until `end` is
  // called, the step stays pending.
  const [start, end] = [later(), later()];
  const run = () => {
    start.resolve();
    return end.promise;
  };
  return { ...step(id, { ...changes, run }), started: start.promise, end: end.resolve };
}

it("skips only the steps that wait for a failed one, and retries them in their order and context", async () => {
  const app = await signedIn();
  const [base, middle, last] = [failsOnce(), vi.fn(async () => app.statuses().base), vi.fn(async () => {})];
  // Listed in reverse, to show that `after` sets the order and not the position in the array.
  await app.startBootstrap("anna", [
    step("last", { after: "middle", run: last }),
    step("middle", { after: "base", run: middle }),
    step("base", { run: base }),
  ]);
  // `last` runs although `middle` did not: a step is skipped only when the one it awaits has
  // "failed", and "skipped" is not that.
  expect(app.statuses()).toEqual({ base: "failed", middle: "skipped", last: "done" });
  expect(app.progress()).toMatchObject({ phase: "failed", steps: { base: { error: "no network" } } });
  expect(await app.readCompletionMark()).toBe(0);

  await app.retryBootstrap();
  expect(middle).toHaveBeenCalledExactlyOnceWith({ userId: "anna", isRepeatLogin: false });
  // `middle` returns the status of `base` as it sees it, so "done" proves that the retry made it
  // wait.
  expect(middle).toHaveResolvedWith("done");
  expect(last).toHaveBeenCalledOnce();
  expect(app.progress().phase).toBe("ready");
  expect(await app.readCompletionMark()).toBe(1);
});

it("asks again by itself for what is missing, until the user signs out", async () => {
  const app = await signedIn();
  const { announceConnection } = await import("../../../foundation/onReturn");
  const avatars = vi.fn().mockRejectedValue(new Error("no network"));
  await app.startBootstrap("anna", [step("keys"), step("avatars", { required: false, run: avatars })]);
  // A failed optional step does not keep the phase from "ready", yet it remains unfinished and is
  // due for a retry.
  expect(app.progress().phase).toBe("ready");

  announceConnection();
  await expect.poll(app.statuses).toEqual({ keys: "done", avatars: "failed" });
  // Once in the first run and once after the connection came back.
  expect(avatars).toHaveBeenCalledTimes(2);

  await app.auth().clearAuth();
  announceConnection();
  expect(avatars).toHaveBeenCalledTimes(2);
});

it("counts the sign-in after going on offline as a repeat, in which a step may be optional", async () => {
  const app = await signedIn();
  const contacts = step("contacts", {
    // The mark is 0 on the first run, so the step is required and its failure fails the run.
    // Dismissing writes 1, which equals the registry version, and the second run lets the same
    // failure pass.
    required: ({ isRepeatLogin }) => !isRepeatLogin,
    run: () => Promise.reject(new Error("no network")),
  });
  await app.startBootstrap("anna", [contacts]);
  expect(app.progress().phase).toBe("failed");

  await app.dismissBootstrap();
  await app.startBootstrap("anna", [contacts]);
  expect(app.progress().phase).toBe("ready");
});

it("marks a slow run as stalled, and lets the user in without waiting for optional steps", async () => {
  const app = await signedIn();
  await app.readCompletionMark();
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const [slow, optional] = [heldStep("slow"), heldStep("optional", { required: false })];
  void app.startBootstrap("anna", [slow, optional]);
  // The stall timer is set before any step runs, so from here on the clock can be moved. 11,999 ms
  // is one short of the limit of 12,000.
  await slow.started;

  await vi.advanceTimersByTimeAsync(11_999);
  expect(app.progress().stalled).toBe(false);
  await vi.advanceTimersByTimeAsync(1);
  expect(app.progress()).toMatchObject({ phase: "running", stalled: true });

  slow.end();
  // Moves no time, but gives the promises a chance to settle. `optional` is still held when the
  // phase turns "ready".
  await vi.advanceTimersByTimeAsync(0);
  expect(app.progress()).toMatchObject({ phase: "ready", stalled: false });
});

it("raises no overlay when the user signs out before the run has begun", async () => {
  const app = await signedIn();
  // Not awaited: the sign-out below must come while the run is still reading the mark.
  const run = app.startBootstrap("anna", [step("keys")]);
  app.useAuthStore.setState({ user: null });
  await run;
  expect(app.progress()).toMatchObject({ phase: "idle", ownerId: null });
});

// The second case signs the same account in again, where comparing user ids could not tell the old
// run from the new one.
it.each(["boris", "anna"])(
  "keeps a run that outlives its session out of the next one, of %s",
  async (next) => {
    const app = await signedIn();
    const old = heldStep("keys");
    const oldRun = app.startBootstrap("anna", [old]);
    await old.started;
    await app.auth().clearAuth();

    await app.signIn(next);
    // The new step has the id of the old one, so a late "done" from the old run would show up in
    // its status.
    const [keys, optional] = [heldStep("keys"), heldStep("optional", { required: false })];
    void app.startBootstrap(next, [keys, optional]);
    await keys.started;
    // Called on the store, because dismissBootstrap would write the mark that is expected to stay
    // 0.
    app.progress().dismiss();
    old.end();
    await oldRun;

    expect(app.statuses().keys).toBe("running");
    expect(await app.readCompletionMark()).toBe(0);
  },
);
