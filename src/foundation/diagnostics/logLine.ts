import { now } from "../../platform/clock";

export type LogLevel = "I" | "W" | "E" | "ERROR" | "FATAL";

/** The source of lines that have no tag of their own. */
export const CLIENT_SOURCE = "app";

const MAX_TEXT_LENGTH = 2000;
const UNSERIALIZABLE = "[unserializable]";

/** "2025-03-05T07:05:00.000Z W/app: the values, separated by spaces" */
export function logLine(level: LogLevel, source: string, values: readonly unknown[]): string {
  const text = values.map(describe).join(" ");
  const cut = text.length > MAX_TEXT_LENGTH ? `${text.slice(0, MAX_TEXT_LENGTH)}…` : text;
  return `${new Date(now()).toISOString()} ${level}/${source}: ${cut}`;
}

function describe(value: unknown): string {
  if (value instanceof Error) return value.stack || value.message;
  if (value === undefined || typeof value === "string" || typeof value === "number") return String(value);
  try {
    return JSON.stringify(value) ?? UNSERIALIZABLE;
  } catch {
    return UNSERIALIZABLE;
  }
}
