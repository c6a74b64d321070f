import { DiagLog } from "../../platform/diagnosticsFiles";
import { getItem, setItem } from "../../platform/keyValueStore";
import { installCapture } from "./capture";
import { LineBuffer } from "./lineBuffer";
import { CLIENT_SOURCE, logLine } from "./logLine";
import { warnUncaptured } from "./uncapturedWarning";

export const DIAG_ENABLED_STORAGE_KEY = "diag.enabled";

export interface DiagStatus {
  todayBytes: number;
  files: string[];
}

const log = new LineBuffer((lines) => quietly("append", () => DiagLog.get()?.append?.(lines)));
let removeCapture: (() => void) | undefined;
let readStarted = false;

/** Captures the console and uncaught errors from now on, and reads whether the user wants them written. */
export function initDiagLog(): () => void {
  removeCapture ??= installCapture(log);
  if (!readStarted) void readStoredSwitch();
  readStarted = true;
  return () => {
    log.flush();
    removeCapture?.();
    removeCapture = undefined;
  };
}

/** The user may send the log to support: never pass a secret or a message's text. */
export function diagLog(tag: string, message: string): void {
  log.add(logLine("I", tag, [message]));
}

export function flushDiagLog(): void {
  log.flush();
}

/** Turning the log off also deletes what it has written. */
export function setDiagLogEnabled(on: boolean): void {
  removeCapture ??= installCapture(log);
  applySwitch(on);
  if (on) diagLog(CLIENT_SOURCE, "diag logging enabled");
  else quietly("clear", () => DiagLog.get()?.clear?.());
  setItem(DIAG_ENABLED_STORAGE_KEY, String(on)).catch((error: unknown) =>
    warnUncaptured("[diag] не удалось сохранить флаг:", error),
  );
}

export async function getDiagStatus(): Promise<DiagStatus | null> {
  try {
    return (await DiagLog.get()?.getStatus?.()) ?? null;
  } catch (error) {
    warnUncaptured("[diag] getStatus failed:", error);
    return null;
  }
}

export async function shareDiagLogs(): Promise<"ok" | "no_logs"> {
  log.flush();
  const files = DiagLog.get();
  if (!files?.share) return "no_logs";
  try {
    await files.share();
    return "ok";
  } catch (error) {
    warnUncaptured("[diag] share failed:", error);
    return "no_logs";
  }
}

async function readStoredSwitch(): Promise<void> {
  const stored = await getItem(DIAG_ENABLED_STORAGE_KEY).catch((error: unknown) =>
    warnUncaptured("[diag] не удалось прочитать флаг:", error),
  );
  // A choice made while the read was under way is newer than what it found.
  if (!log.isDecided) applySwitch(stored === "true");
}

function applySwitch(on: boolean): void {
  quietly("setEnabled", () => DiagLog.get()?.setEnabled?.(on));
  if (on) log.open();
  else log.close();
}

/** The log runs inside `console.warn`, which must never throw. */
function quietly(operation: string, run: () => void): void {
  try {
    run();
  } catch (error) {
    warnUncaptured(`[diag] ${operation} failed:`, error);
  }
}
