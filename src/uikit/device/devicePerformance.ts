/*
 * Classifies the device once at start, keeps the result in a store beside the reduce-motion
 * setting, and derives the capabilities from the two. Components subscribe through the hooks;
 * other code reads a snapshot through the getters. Until initDevicePerformance has run, readers
 * get the defaults: an average device with motion allowed.
 */
import { useMemo } from "react";
import { bestEffort } from "../../foundation/async/bestEffort";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { toText } from "../../foundation/toText";
import { AccessibilityInfo } from "../../foundation/trackedToolkit";
import { DevicePerformance, os, totalMemory } from "../../platform/device";
import { create } from "../../platform/store";
import { capabilitiesFor, type DeviceCapabilities } from "./capabilities";
import { classifyAndroid, classifyIos, type DeviceMetrics, type PerformanceClass } from "./performanceClass";

interface DevicePerformanceState {
  detected: PerformanceClass;
  /** Takes the place of `detected`, to try out how the app behaves on another device. */
  override: PerformanceClass | null;
  reduceMotion: boolean;
}

export const useDevicePerformanceStore = create<DevicePerformanceState>()(() => ({
  detected: "average",
  override: null,
  reduceMotion: false,
}));

/**
 * Shared by the getter and the hook, so both honour an override in the same way. Null falls
 * through to the detected class.
 */
const selectClass = (state: DevicePerformanceState) => state.override ?? state.detected;

export function getPerformanceClass(): PerformanceClass {
  return selectClass(useDevicePerformanceStore.getState());
}

/**
 * Reads the store once and builds a new record on each call, so the result neither follows later
 * changes nor suits a comparison by identity.
 */
export function getDeviceCapabilities(): DeviceCapabilities {
  return capabilitiesFor(getPerformanceClass(), useDevicePerformanceStore.getState().reduceMotion);
}

export function useReduceMotion(): boolean {
  return useDevicePerformanceStore((state) => state.reduceMotion);
}

/** The same record for as long as nothing in it changes, so effects may depend on it. */
export function useDeviceCapabilities(): DeviceCapabilities {
  const performanceClass = useDevicePerformanceStore(selectClass);
  const reduceMotion = useReduceMotion();
  return useMemo(() => capabilitiesFor(performanceClass, reduceMotion), [performanceClass, reduceMotion]);
}

/** Classifies the device and starts to follow the reduce-motion setting. Runs before the first screen. */
export function initDevicePerformance(): () => void {
  const { detected, evidence } = detect();
  useDevicePerformanceStore.setState({ detected });
  diagLog("perf", `class=${detected} ${evidence}`);

  // Serves both the first reading and the later change events.
  const follow = (reduceMotion: boolean) => useDevicePerformanceStore.setState({ reduceMotion });
  // The answer arrives after this function has returned, so a first render may still see
  // reduceMotion as false. If the reading fails, the store keeps the value it has.
  bestEffort(
    AccessibilityInfo.isReduceMotionEnabled().then(follow),
    "[theme] reading the reduce-motion setting failed:",
  );
  const subscription = AccessibilityInfo.addEventListener("reduceMotionChanged", follow);
  return () => subscription.remove();
}

/**
 * Never throws on a failed reading: any error gives "average", with its text as evidence for the
 * log. Without usable Android metrics, total memory alone decides.
 */
function detect(): { detected: PerformanceClass; evidence: string } {
  try {
    const metrics = readAndroidMetrics();
    if (metrics) return { detected: classifyAndroid(metrics), evidence: JSON.stringify(metrics) };
    const totalRamBytes = totalMemory();
    return { detected: classifyIos(totalRamBytes), evidence: JSON.stringify({ totalRamBytes }) };
  } catch (error) {
    return { detected: "average", evidence: `error: ${toText(error)}` };
  }
}

function readAndroidMetrics(): DeviceMetrics | undefined {
  const native: Partial<DeviceMetrics> | null = os === "android" ? DevicePerformance.get() : null;
  // The core count is the sign that the module tells anything useful; without it the other fields
  // are ignored.
  if (typeof native?.cpuCount !== "number") return undefined;
  return {
    cpuCount: native.cpuCount,
    avgMaxCpuFreqMHz: native.avgMaxCpuFreqMHz ?? -1,
    memoryClass: native.memoryClass ?? 0,
    totalRamBytes: native.totalRamBytes ?? 0,
    socModel: native.socModel ?? "",
    sdkInt: native.sdkInt ?? 0,
  };
}
