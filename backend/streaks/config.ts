import { type StreakConfig, toStreakConfig } from "../../src/wire/streakTime";
import { appConfig } from "../accounts/configuration";
import type { Backend } from "../backend";
import { isRecord } from "../core/checks";

/** Every message asks for the configuration, and a change of it always replaces the stored record. */
const parsed = new WeakMap<object, StreakConfig>();

const positiveOr = (value: unknown, fallback: number) =>
  typeof value === "number" && value > 0 ? value : fallback;

function readPauses(value: unknown) {
  return (Array.isArray(value) ? value : [])
    .filter(isRecord)
    .map(({ from, to }) => ({ from: String(from), to: to ? String(to) : undefined }));
}

/** What cannot be read falls back to the same values as in the client. */
function readConfig(backend: Backend): StreakConfig {
  const { streaks } = appConfig(backend);
  const section = isRecord(streaks) ? streaks : {};
  return toStreakConfig({
    enabled: section.enabled !== false,
    visibleFrom: positiveOr(section.visibleFrom, 3),
    restoreWindowHours: positiveOr(section.restoreWindowHours, 48),
    pauses: readPauses(section.pauses),
  });
}

export function streakConfig(backend: Backend): StreakConfig {
  const config = parsed.get(backend.state.appConfig) ?? readConfig(backend);
  parsed.set(backend.state.appConfig, config);
  return config;
}
