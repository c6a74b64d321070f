import { buildOverrides } from "./internal/buildOverrides";
import { isNode } from "./internal/runtime";

declare global {
  /** Set by /build-values.js, which the page loads before the app. */
  var BUILD_VALUES: Record<string, string | undefined> | undefined;
}

export function buildValue(name: string): string | undefined {
  if (buildOverrides.has(name)) return buildOverrides.get(name);
  if (isNode) return process.env[name];
  const value = globalThis.BUILD_VALUES?.[name];
  return name === "API_BASE_URL" ? value || location.origin : value;
}
