/*
 * Checks the classifiers at their limits, then the path from a native module through
 * initDevicePerformance to the store and the hook. The platform is reset after each test but the
 * store is not, so each test that reads it runs initDevicePerformance first.
 */
import { act, renderHook } from "@testing-library/react";
import { afterEach, describe, expect, it, onTestFinished } from "vitest";
import { testPlatform } from "../../platform/testing";
import { getPerformanceClass, initDevicePerformance, useDeviceCapabilities } from "./devicePerformance";
import { classifyAndroid, classifyIos } from "./performanceClass";

const GIB = 1024 ** 3;
/**
 * Every value that is compared clears the limits for high, so changing a single one is enough to
 * lower the class.
 */
const FLAGSHIP = {
  cpuCount: 8,
  avgMaxCpuFreqMHz: 2100,
  memoryClass: 192,
  totalRamBytes: 8 * GIB,
  socModel: "X",
  sdkInt: 34,
};

afterEach(() => testPlatform.reset());

describe("the performance class", () => {
  // The clock limit depends on memoryClass: 1280 MHz on four cores is above the 1250 that applies
  // at 129, but within the 1300 that applies at 128.
  it.each([
    [{}, "high"],
    [{ avgMaxCpuFreqMHz: -1, totalRamBytes: 0 }, "high"],
    [{ avgMaxCpuFreqMHz: 2055 }, "average"],
    [{ memoryClass: 160 }, "average"],
    [{ totalRamBytes: 6 * GIB }, "average"],
    [{ cpuCount: 4, avgMaxCpuFreqMHz: 1280, memoryClass: 129 }, "average"],
    [{ cpuCount: 4, avgMaxCpuFreqMHz: 1280, memoryClass: 128 }, "low"],
    [{ cpuCount: 4, avgMaxCpuFreqMHz: 1250 }, "low"],
    [{ cpuCount: 2 }, "low"],
    [{ memoryClass: 0 }, "low"],
    [{ totalRamBytes: 3 * GIB }, "low"],
    [{ socModel: " mt6762g " }, "low"],
  ])("of a flagship but for %o is %s", (changes, expected) => {
    expect(classifyAndroid({ ...FLAGSHIP, ...changes })).toBe(expected);
  });

  it.each([
    [0, "average"],
    [Number.NaN, "average"],
    [3.4, "low"],
    [3.5, "average"],
    [5.5, "high"],
  ])("by %d GiB of memory alone is %s", (gib, expected) => {
    expect(classifyIos(gib * GIB)).toBe(expected);
  });

  // Without a core count the class comes from total memory. With the cores alone, memoryClass
  // falls back to 0, which counts as low.
  it.each([
    ["is missing", null, "high"],
    ["counts no cores", { memoryClass: 50 }, "high"],
    ["tells nothing but the cores", { cpuCount: 8 }, "low"],
    [
      "throws",
      {
        get cpuCount() {
          throw new Error("broken");
        },
      },
      "average",
    ],
  ])("is still found when the native module %s", (_, module, expected) => {
    testPlatform.native.set("DevicePerformance", module);
    // The second call removes the reduce-motion listener at once. The class is in the store by
    // then, as detection is synchronous.
    initDevicePerformance()();
    expect(getPerformanceClass()).toBe(expected);
  });
});

it("stills a view while the system asks for less motion, and otherwise keeps its record", async () => {
  testPlatform.native.set("DevicePerformance", FLAGSHIP);
  testPlatform.window.set({ reduceMotion: true });
  // The async act lets the first reading of the setting arrive before the hook renders, and the
  // returned function unsubscribes when the test ends.
  onTestFinished(await act(async () => initDevicePerformance()));
  const { result, rerender } = renderHook(useDeviceCapabilities);
  const still = result.current;
  expect(still).toMatchObject({
    stickerAnimation: "still",
    decorativeAnimations: false,
    photoEditLimits: { maxLayers: 500 },
  });

  rerender();
  expect(result.current).toBe(still);

  testPlatform.window.set({ reduceMotion: false });
  expect(result.current).toMatchObject({ stickerAnimation: "loop", stickerPanelAutoplay: true });
});
