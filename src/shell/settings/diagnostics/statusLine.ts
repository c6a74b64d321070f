/*
 * Turns the log's status into one line of text: the size written today, then the number of files.
 */
import type { DiagStatus } from "../../../foundation/diagnostics/diagLog";
import { t } from "../../../foundation/i18n/translate";

const KILOBYTE = 1024;
const MEGABYTE = 1024 * KILOBYTE;

function formatLogSize(bytes: number): string {
  if (bytes < KILOBYTE) return `${bytes} ${t("units.bytes")}`;
  // Rounds to whole units, so a size just below a megabyte still shows as 1024 here.
  if (bytes < MEGABYTE) return `${Math.round(bytes / KILOBYTE)} ${t("units.kb")}`;
  return `${(bytes / MEGABYTE).toFixed(1)} ${t("units.mb")}`;
}

export function diagStatusLine({ todayBytes, files }: DiagStatus): string {
  const today = `${t("settings.diag.todayBytes")}: ${formatLogSize(todayBytes)}`;
  return `${today} · ${t("settings.diag.filesCount")}: ${files.length}`;
}
