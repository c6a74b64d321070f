import type { DevicePerformanceModule } from "../../platform/device";

export type PerformanceClass = "low" | "average" | "high";

/** A clock or a RAM size that is not above 0 is unknown, and decides nothing. */
export type DeviceMetrics = DevicePerformanceModule;

const GIB = 1024 ** 3;

// A phone sold with 4, 6 or 8 GB reports a little less, hence the halves.
const LOW_RAM_BYTES = 3.5 * GIB;
const AVERAGE_IOS_RAM_BYTES = 5.5 * GIB;
const AVERAGE_ANDROID_RAM_BYTES = 6.5 * GIB;

/** Chips that are slow however many cores and megahertz they count. */
const LOW_END_CHIPS = new Set([
  "MT6765",
  "MT6762",
  "MT6762G",
  "MT6762V",
  "MT6761",
  "MT6739",
  "MT6580",
  "SC9863A",
  "SC7731E",
  "T606",
  "UMS9230",
  "T310",
  "UMS312",
]);

export function classifyAndroid(metrics: DeviceMetrics): PerformanceClass {
  const { cpuCount, avgMaxCpuFreqMHz, memoryClass, totalRamBytes, socModel } = metrics;
  const clockAtMost = (megahertz: number) => avgMaxCpuFreqMHz > 0 && avgMaxCpuFreqMHz <= megahertz;
  const ramBelow = (bytes: number) => totalRamBytes > 0 && totalRamBytes < bytes;

  const isLow =
    cpuCount <= 2 ||
    memoryClass <= 100 ||
    (cpuCount <= 4 && clockAtMost(memoryClass <= 128 ? 1300 : 1250)) ||
    ramBelow(LOW_RAM_BYTES) ||
    LOW_END_CHIPS.has(socModel.trim().toUpperCase());
  if (isLow) return "low";

  const isAverage =
    cpuCount < 8 || memoryClass <= 160 || clockAtMost(2055) || ramBelow(AVERAGE_ANDROID_RAM_BYTES);
  return isAverage ? "average" : "high";
}

/** By memory alone; also serves an Android device that tells nothing else. */
export function classifyIos(totalRamBytes: number): PerformanceClass {
  if (!(totalRamBytes > 0)) return "average";
  if (totalRamBytes < LOW_RAM_BYTES) return "low";
  return totalRamBytes < AVERAGE_IOS_RAM_BYTES ? "average" : "high";
}
