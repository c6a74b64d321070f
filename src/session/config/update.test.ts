/*
 * Checks the update rules at their boundaries, the reading of hub errors and the stickiness of a
 * signal. The tables call pure functions with fixed builds and times; only the last test touches
 * the shared store.
 */
import { expect, it } from "vitest";
import {
  decideUpdateMode,
  SOFT_UPDATE_INTERVAL_MS,
  shouldShowSoftUpdate,
  upgradeSignalFromHubError,
} from "./updateDecision";
import { useUpdateStore } from "./updateStore";

const update = { minBuild: 120, recommendedBuild: 150, storeUrl: "config" };

// A limit is the first build allowed: 120 passes a `minBuild` of 120 and is merely advised to move
// to 150. A signal with `minBuild` 0 refuses even 999. When both sources have a link, the
// configuration's wins.
it.each([
  [119, update, null, { kind: "forced", storeUrl: "config" }],
  [120, update, null, { kind: "soft", storeUrl: "config" }],
  [150, update, null, { kind: "none" }],
  [999, null, { minBuild: 0, storeUrl: "signal" }, { kind: "forced", storeUrl: "signal" }],
  [150, update, { minBuild: 151, storeUrl: "signal" }, { kind: "forced", storeUrl: "config" }],
  [150, update, { minBuild: 150, storeUrl: "signal" }, { kind: "none" }],
])("build %i under %j and the signal %j", (build, update, upgradeSignal, decision) => {
  expect(decideUpdateMode({ build, update, upgradeSignal })).toEqual(decision);
});

// With the present at 0, the second row is one millisecond short of the interval and the third
// exactly reaches it. A time of 1 lies in the future, which counts as due.
it.each([
  [null, true],
  [1 - SOFT_UPDATE_INTERVAL_MS, false],
  [-SOFT_UPDATE_INTERVAL_MS, true],
  [1, true],
])("a soft prompt last shown at %s is due at time 0: %s", (shownAt, isDue) => {
  expect(shouldShowSoftUpdate(shownAt, 0)).toBe(isDue);
});

it.each([
  [
    'Failed: {"error" : "UPGRADE_REQUIRED","minBuild":7,"storeUrl":"s"}: more',
    { minBuild: 7, storeUrl: "s" },
  ],
  ["Failed to negotiate: Status code '426'", { minBuild: 0, storeUrl: "" }],
  ["Status code '401'", null],
])("the hub error %s", (message, signal) => {
  expect(upgradeSignalFromHubError(new Error(message))).toEqual(signal);
});

it("a sticky signal outlives ordinary ones and their clearing", () => {
  const { noteUpgradeRequired, clearUpgradeSignal } = useUpdateStore.getState();
  noteUpgradeRequired({ storeUrl: "", minBuild: 0, sticky: true });
  noteUpgradeRequired({ storeUrl: "s", minBuild: 7 });
  // Two signals were noted, so epoch 2 is recent enough to clear; only `sticky` prevents it.
  clearUpgradeSignal(2);
  expect(useUpdateStore.getState().upgradeSignal?.sticky).toBe(true);
});
