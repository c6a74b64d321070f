import { isNode } from "./runtime";

export interface DeviceFacts {
  os: "android" | "ios";
  apiLevel: number;
  appVersion: string;
  buildNumber: string;
  /** Absent: a random id that the profile keeps. */
  uniqueId?: string | Error;
  brand: string;
  model: string;
  manufacturer: string | Error;
  isTablet: boolean;
  totalMemory: number;
  cpuCount: number;
  localeIdentifier: string | null;
}

const GIB = 1024 ** 3;

const common = {
  os: "android",
  // From 35 on the keyboard's height is told only by a native module, which a browser lacks.
  apiLevel: 34,
  appVersion: "1.0.0",
  buildNumber: "1",
  brand: "",
  manufacturer: "",
} as const;

/** The first that matches: Edge also calls itself Chrome, Chrome also Safari, and Android also Linux. */
const BROWSERS = { Edge: /Edg\//, Firefox: /Firefox\//, Chromium: /Chrome\//, Safari: /Safari\// };
const SYSTEMS = {
  Android: /Android/,
  iOS: /iPhone|iPad/,
  Windows: /Windows/,
  macOS: /Mac OS/,
  Linux: /Linux/,
};

export function modelOf(userAgent: string): string {
  const names = [BROWSERS, SYSTEMS].flatMap(
    (table) => Object.entries(table).find(([, pattern]) => pattern.test(userAgent))?.[0] ?? [],
  );
  return names.join(", ") || "unknown";
}

/** Edge, Opera and most others are Chromiums too. */
export const isChromium = (): boolean => navigator.userAgent.includes("Chrome/");

function browserFacts(): DeviceFacts {
  return {
    ...common,
    model: modelOf(navigator.userAgent),
    isTablet: new URLSearchParams(location.search).get("device") === "tablet",
    totalMemory: "deviceMemory" in navigator ? Number(navigator.deviceMemory) * GIB : 0,
    cpuCount: navigator.hardwareConcurrency,
    localeIdentifier: navigator.language || null,
  };
}

function nodeFacts(): DeviceFacts {
  return {
    ...common,
    model: "Node",
    isTablet: false,
    totalMemory: 8 * GIB,
    cpuCount: 8,
    localeIdentifier: "ru-RU",
  };
}

const trueFacts = isNode ? nodeFacts : browserFacts;

export let facts = trueFacts();
export let { os, apiLevel } = facts;

/** For tests: another device. Without an argument, the true one again. */
export function pretendDevice(changes?: Partial<DeviceFacts>): void {
  facts = changes ? { ...facts, ...changes } : trueFacts();
  ({ os, apiLevel } = facts);
}
