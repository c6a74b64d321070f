/*
 * Pins the order of the process setup and what its two background handlers do. Each mocked module
 * exports functions that add their name to one shared list, so a whole start can be compared as an
 * array. The same functions keep their first argument, which lets the second test call a
 * registered handler as a background event would.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { setUpProcess } from "./setUpProcess";

type Handler = (event: unknown) => Promise<void>;

/**
 * vi.mock calls are moved above the imports, so what their factories use must be hoisted too.
 */
const { calls, handlers, noted } = vi.hoisted(() => {
  const calls: string[] = [];
  const handlers: Record<string, Handler | undefined> = {};
  /** Functions that note their call, and keep the handler that they are given. */
  const noted = (...names: string[]) =>
    Object.fromEntries(
      names.map((name) => [
        name,
        (handler?: Handler) => {
          calls.push(name);
          // For the two registrations this is the background handler; functions called without an
          // argument store undefined.
          handlers[name] = handler;
        },
      ]),
    );
  return { calls, handlers, noted };
});

vi.mock("../../notifications/push/handlers", () => noted("setUpPushHandlers", "handleHmsHeadlessMessage"));
vi.mock("../../engine/e2ee/olm/olmBuild", () => noted("configureOlm"));
vi.mock("../../foundation/alertBackButton", () => noted("installAlertBackButton"));
vi.mock("../../foundation/diagnostics/analytics", () => noted("initAnalytics"));
vi.mock("../../foundation/diagnostics/diagLog", () => noted("initDiagLog"));
vi.mock("../../foundation/i18n/registerAllBundles", () => noted("registerAllBundles"));
vi.mock("../../foundation/theme/installThemePatches", () => noted("installThemePatches"));
vi.mock("../../location/live/liveSharing", () => noted("handleLiveEvent"));
vi.mock("../../location/live/locationBridge", () => noted("registerLiveLocationHandler"));
vi.mock("./wiring", () => noted("wireSubsystems"));
vi.mock("../../security/account/deviceLock", () => noted("startDeviceLock"));
vi.mock("../../session/account/authHooks", () => noted("installAuthHooks"));
vi.mock("../../session/push/hms", () => noted("registerHmsBackgroundHandler"));
vi.mock("../../session/transport/apiClient", () => noted("installApiInterceptors"));
vi.mock("../../uikit/device/devicePerformance", () => noted("initDevicePerformance"));
vi.mock("../../session/language/langpack", () => ({
  // The name is noted a microtask later, not at the call. A handler that did not await the locale
  // would put handleLiveEvent first and fail the test.
  hydrateLocale: () => Promise.resolve().then(() => calls.push("localeRestored")),
}));

beforeEach(() => {
  // Emptied in place, because the mocks hold on to this very array.
  calls.length = 0;
});

it("has texts, theme, network and session ready before any handler that a push can wake", () => {
  setUpProcess();
  // The list must match in full, so a new mocked step has to be added at its place. Steps whose
  // modules are not mocked, such as installSecureRandom, leave no name here.
  expect(calls).toEqual([
    "wireSubsystems",
    "configureOlm",
    "registerAllBundles",
    "installAlertBackButton",
    "installThemePatches",
    "installApiInterceptors",
    "startDeviceLock",
    "installAuthHooks",
    "setUpPushHandlers",
    "initAnalytics",
    "initDevicePerformance",
    "initDiagLog",
    "registerHmsBackgroundHandler",
    "registerLiveLocationHandler",
  ]);
});

it.each([
  ["registerHmsBackgroundHandler", ["handleHmsHeadlessMessage"]],
  ["registerLiveLocationHandler", ["localeRestored", "handleLiveEvent"]],
])("a background event for %s runs %j", async (registration, steps) => {
  setUpProcess();
  // Drops the names noted by the setup itself, so that only the handler's own steps remain.
  calls.length = 0;
  // If nothing was registered under this name, the call is skipped and the empty list fails the
  // comparison.
  await handlers[registration]?.({});
  expect(calls).toEqual(steps);
});
