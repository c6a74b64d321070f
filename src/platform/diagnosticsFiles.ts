/*
 * Keeps a diagnostics log as one text file per calendar day, with the same lines also recorded in
 * memory. Appending updates memory at once and leaves the disk to a serial queue, which clearing,
 * the status and sharing use too, so each sees what was asked for before it. Old files go when a
 * new day's file is started or when the files are listed.
 */
import { now } from "./clock";
import { exists, type FileInfo, list, readBytes, unlink } from "./files";
import { download } from "./internal/download";
import { runFileJob } from "./internal/files/largeFiles";
import { rootDir } from "./internal/files/paths";
import { defineNativeModule } from "./internal/nativeModules";
import { diagnosticLines, record } from "./internal/records";
import { PlatformError } from "./nativeModule";
import { createSerialQueue } from "./serialQueue";

export interface DiagLogModule {
  append?(lines: string[]): void;
  setEnabled?(on: boolean): void;
  clear?(): void;
  getStatus?(): Promise<{ todayBytes: number; files: string[] }>;
  /** Rejects when there is no log. */
  share?(): Promise<void>;
}

const LOG_DIR = `${rootDir}/Logs`;
const DAYS_KEPT = 7;

// The app copies the console into this log, so a failure to write must go around it or it would loop.
const warn = console.warn.bind(console);
const inTurn = createSerialQueue();
let isEnabled = true;

/** By the local calendar, and such that the names sort by age. */
function fileNameOf(daysAgo: number): string {
  const day = new Date(now());
  // A day of zero or less rolls back into the month before: 2 March 2026 less 6 days gives 24
  // February.
  day.setDate(day.getDate() - daysAgo);
  const parts = [day.getFullYear(), day.getMonth() + 1, day.getDate()];
  return `${parts.map((part) => String(part).padStart(2, "0")).join("-")}.log`;
}

/** Deletes the files that have grown too old on the way. */
async function keptFiles(): Promise<FileInfo[]> {
  if (!(await exists(LOG_DIR))) return [];
  // Today is one of the days kept, so on 8 March the oldest name is that of 2 March.
  const oldest = fileNameOf(DAYS_KEPT - 1);
  const files = await list(LOG_DIR);
  for (const file of files) if (file.name < oldest) await unlink(file.path);
  return files.filter((file) => file.name >= oldest);
}

function inBackground(work: () => Promise<void>): void {
  inTurn(work).catch((error: unknown) => warn("[diag] the log files could not be changed", error));
}

export const DiagLog = defineNativeModule<DiagLogModule>("DiagLog", {
  append(lines) {
    if (!isEnabled) return;
    record(diagnosticLines, lines);
    // Path and bytes are fixed before queueing, so a line logged just before midnight stays in its
    // own day's file.
    const path = `${LOG_DIR}/${fileNameOf(0)}`;
    const bytes = new TextEncoder().encode(lines.map((line) => `${line}\n`).join(""));
    inBackground(async () => {
      if (!(await exists(path))) await keptFiles();
      await runFileJob("append", { bytes, to: path });
    });
  },
  setEnabled(on) {
    isEnabled = on;
  },
  clear() {
    // Emptied in place, since the array is shared with the module that owns it.
    diagnosticLines.length = 0;
    inBackground(async () => {
      if (await exists(LOG_DIR)) await unlink(LOG_DIR);
    });
  },
  async getStatus() {
    const files = await inTurn(keptFiles);
    const today = files.find((file) => file.name === fileNameOf(0));
    return { todayBytes: today?.size ?? 0, files: files.map((file) => file.name) };
  },
  share: () =>
    inTurn(async () => {
      // Calls keptFiles directly, because queueing it from inside a turn would make that turn wait
      // for itself.
      const days = await Promise.all((await keptFiles()).map((file) => readBytes(file.path)));
      if (days.length === 0) throw new PlatformError("ENOENT", "there is no log to share");
      download(new Blob(days, { type: "text/plain" }), `zuna-${fileNameOf(0)}`);
    }),
});
