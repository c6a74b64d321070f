import { facts } from "./internal/deviceFacts";
import { defineNativeModule } from "./internal/nativeModules";
import { keptId } from "./internal/storage/keptId";

export { apiLevel, os } from "./internal/deviceFacts";

const installationId = keptId("device");

function answer(fact: string | Error): Promise<string> {
  return fact instanceof Error ? Promise.reject(fact) : Promise.resolve(fact);
}

export const appVersion = (): string => facts.appVersion;
export const buildNumber = (): string => facts.buildNumber;
export const brand = (): string => facts.brand;
/** May be "unknown". */
export const model = (): string => facts.model;
export const manufacturer = (): Promise<string> => answer(facts.manufacturer);
export const isTablet = (): boolean => facts.isTablet;
/** Bytes; 0 when unknown. */
export const totalMemory = (): number => facts.totalMemory;
/** Such as "ru-RU". */
export const localeIdentifier = (): string | null => facts.localeIdentifier;

/** May be empty, and may reject. */
export function uniqueId(): Promise<string> {
  return facts.uniqueId === undefined ? installationId.get() : answer(facts.uniqueId);
}

export interface DevicePerformanceModule {
  cpuCount: number;
  /** -1 when unknown. */
  avgMaxCpuFreqMHz: number;
  memoryClass: number;
  totalRamBytes: number;
  socModel: string;
  sdkInt: number;
}

export const DevicePerformance = defineNativeModule<DevicePerformanceModule>("DevicePerformance", {
  cpuCount: facts.cpuCount,
  avgMaxCpuFreqMHz: -1,
  // A browser names no heap limit, and without a generous one every device would count as slow.
  memoryClass: 512,
  totalRamBytes: facts.totalMemory,
  socModel: "",
  sdkInt: facts.apiLevel,
});
