/*
 * Runs the diagnostics log, its settings store and analytics together on the test platform, with
 * fake time and a stubbed console. The modules keep their switch, buffer and flags in module
 * state, so each test loads them anew through `startApp`. That leaves the stored switch unread,
 * which lets a test act before or after `switchIsRead`.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";

/**
 * Takes the place of both the console's warn and its error, beneath the wrappers of the log, so
 * its call count covers the two together.
 */
const printed = vi.fn();

/** Starts a fresh app whose log module keeps each batch. The stored switch is not read yet. */
async function startApp({ stored = "true", apiKey = "key" } = {}) {
  // The imports must follow the reset: a static import would hand each test the same log, with its
  // switch already decided.
  vi.resetModules();
  const { testPlatform } = await import("../../platform/testing");
  const { setItem } = await import("../../platform/keyValueStore");
  const { setGlobalHandler } = await import("../../platform/globalErrors");
  const { AppMetrica } = await import("../../platform/analytics");
  const analytics = await import("./analytics");
  const log = await import("./diagLog");
  const { useDiagSettingsStore } = await import("./diagSettingsStore");

  const batches: string[][] = [];
  const files = { append: (lines: string[]) => batches.push(lines), clear: vi.fn() };
  // Returns the number of batches written so far, which records whether the log was flushed before
  // this handler ran.
  const earlierHandler = vi.fn(() => batches.length);
  testPlatform.reset();
  testPlatform.native.set("DiagLog", files);
  testPlatform.build.set("APPMETRICA_API_KEY", apiKey);
  // Must come before `initDiagLog`, which remembers the handler it finds and passes errors on to
  // it.
  setGlobalHandler(earlierHandler);
  await setItem("diag.enabled", stored);

  // Installs the capture and starts reading the switch at once; what it returns removes the
  // capture when the test ends.
  onTestFinished(log.initDiagLog());
  analytics.initAnalytics();
  // Cuts off the time stamp, which ends at the first space.
  const texts = () => batches.flat().map((line) => line.slice(line.indexOf(" ") + 1));
  const reports = () => testPlatform.analytics.log.filter(({ method }) => method !== "activate");
  return {
    ...log,
    ...analytics,
    AppMetrica,
    testPlatform,
    useDiagSettingsStore,
    batches,
    files,
    earlierHandler,
    texts,
    reports,
  };
}

/**
 * No time passes, but pending promises settle, and the read of the switch with them.
 */
const switchIsRead = () => vi.advanceTimersByTimeAsync(0);

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse("2025-03-05T07:05:00Z") });
  vi.stubGlobal("console", { ...console, warn: printed.mockClear(), error: printed });
});
afterEach(() => {
  vi.useRealTimers();
  onTestFinished(() => void vi.unstubAllGlobals());
});

describe("the diagnostics log", () => {
  it.each([
    ["true", [300]],
    ["false", []],
    ["yes", []],
  ])("holds 300 lines until the switch turns out to be %s", async (stored, sizes) => {
    const app = await startApp({ stored });
    for (let line = 0; line < 301; line++) console.warn(line);
    app.flushDiagLog();
    // A flush writes nothing while the switch is undecided.
    expect(app.batches).toEqual([]);
    await switchIsRead();
    expect(app.batches.map((batch) => batch.length)).toEqual(sizes);
    // Lines count from 0, so the last one kept is 299; the 301st was dropped, not the oldest. Any
    // stored value but "true" counts as off.
    expect(app.texts().at(-1)).toBe(sizes.length > 0 ? "W/app: 299" : undefined);
  });

  it("writes at the fiftieth line, or a second after the first", async () => {
    const app = await startApp();
    await switchIsRead();
    // The first 50 lines fill a batch and cancel its timer; the 51st starts a new one.
    for (let line = 0; line < 51; line++) app.diagLog("hub", "connected");
    vi.advanceTimersByTime(999);
    // Joins the waiting line without restarting its timer, so both are written one millisecond
    // later.
    app.diagLog("hub", "connected");
    expect(app.batches.map((batch) => batch.length)).toEqual([50]);
    vi.advanceTimersByTime(1);
    expect(app.batches.map((batch) => batch.length)).toEqual([50, 2]);
    expect(app.batches[0]?.[0]).toBe("2025-03-05T07:05:00.000Z I/hub: connected");
  });

  it("writes any value as text of bounded length, and still prints it", async () => {
    const app = await startApp();
    const cycle: unknown[] = [];
    cycle.push(cycle);
    console.warn(
      "[x]",
      null,
      undefined,
      Number.NaN,
      { a: 1 },
      cycle,
      Object.assign(new Error("e"), { stack: "at f" }),
    );
    // Only the text is cut to 2000 characters; the source in front of it is not counted.
    console.warn("a".repeat(2500));
    await switchIsRead();
    expect(app.texts()).toEqual([
      'W/app: [x] null undefined NaN {"a":1} [unserializable] at f',
      `W/app: ${"a".repeat(2000)}…`,
    ]);
    expect(printed).toHaveBeenCalledTimes(2);
  });

  it("has written an uncaught error by the time the earlier handler sees it", async () => {
    const app = await startApp();
    await switchIsRead();
    app.testPlatform.throwGlobal("boom", true);
    expect(app.texts()).toEqual(["FATAL/app: boom"]);
    expect(app.earlierHandler).toHaveBeenCalledWith("boom", true);
    // One batch had been written when the handler was called, though neither fifty lines nor a
    // second had gathered.
    expect(app.earlierHandler).toHaveReturnedWith(1);
  });

  it("drops waiting lines and the files when it is turned off", async () => {
    const app = await startApp();
    await switchIsRead();
    // The store starts with `enabled: false` and learns the stored value only here.
    await app.useDiagSettingsStore.getState().hydrate();
    expect(app.useDiagSettingsStore.getState().enabled).toBe(true);
    app.diagLog("hub", "waiting");
    await app.useDiagSettingsStore.getState().setEnabled(false);
    // Long enough for the waiting line's timer, had closing the buffer not cancelled it.
    await vi.advanceTimersByTimeAsync(1000);
    expect(app.batches).toEqual([]);
    expect(app.files.clear).toHaveBeenCalledOnce();
    expect(app.testPlatform.kv.dump()).toEqual({ "diag.enabled": "false" });
  });

  it("lets the user's choice win over a read of the switch that ends later", async () => {
    const app = await startApp({ stored: "false" });
    // Decides the buffer while the read is still under way, so the stored "false" that arrives
    // later is ignored.
    app.setDiagLogEnabled(true);
    await vi.advanceTimersByTimeAsync(1000);
    expect(app.texts()).toEqual(["I/app: diag logging enabled"]);
  });

  it("keeps its own failures out of itself and away from its callers", async () => {
    const app = await startApp();
    await switchIsRead();
    const fail = vi.fn(() => {
      throw new Error("disk full");
    });
    app.testPlatform.native.set("DiagLog", { append: fail, share: fail, getStatus: fail });
    app.diagLog("hub", "connected");
    // Sharing flushes first, so `append` fails, then `share`, then `getStatus`: three failures,
    // each turned into a plain answer or a warning.
    expect([await app.shareDiagLogs(), await app.getDiagStatus()]).toEqual(["no_logs", null]);
    await vi.advanceTimersByTimeAsync(5000);
    // Still three after five seconds: a batch that could not be written is not tried again.
    expect(fail).toHaveBeenCalledTimes(3);
    expect(printed).toHaveBeenCalledTimes(3);
  });
});

describe("reports to analytics", () => {
  // The log is switched off here, yet console errors are reported, since reports do not depend on
  // the buffer. The second "lost message" differs only in its number and is held back, while the
  // same crash goes out twice.
  it("throttle console errors but never crashes", async () => {
    const app = await startApp({ stored: "false" });
    const crash = new Error("crash");
    for (const id of [1, 2]) {
      console.error("lost message", id);
      app.testPlatform.throwGlobal(crash, true);
    }
    app.testPlatform.throwGlobal(7, false);
    expect(app.reports()).toMatchObject([
      { tag: "console_error", message: "2025-03-05T07:05:00.000Z E/app: lost message 1" },
      { method: "reportUnhandledException", error: crash },
      { method: "reportUnhandledException", error: crash },
      { tag: "error_non_error", message: "7" },
    ]);
  });

  it("are not set off by a failing report, and go on after it", async () => {
    const app = await startApp();
    // The replacement runs once and records nothing, so "first" is missing from the reports. Its
    // console error comes while the flag is up and is not reported either; the flag is down again
    // before "second".
    vi.spyOn(app.AppMetrica, "reportError").mockImplementationOnce(() => {
      console.error("the service is down");
      throw new Error("down");
    });
    app.trackError("first", "failed");
    app.trackError("second", "failed");
    expect(app.reports()).toMatchObject([{ tag: "second" }]);
  });

  it.each(["", "REPLACE_ME"])("never leave with the key '%s'", async (apiKey) => {
    const app = await startApp({ apiKey });
    app.setAnalyticsUser("user");
    app.trackScreen("Chats");
    app.trackError("api", "500");
    app.trackFatal(new Error("crash"), true);
    // Reads the whole log instead of `reports()`, which would hide an activation.
    expect(app.testPlatform.analytics.log).toEqual([]);
    // The single print is the warning from `initAnalytics`.
    expect(printed).toHaveBeenCalledOnce();
  });
});
