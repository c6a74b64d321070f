/*
 * Tables of cases pin down the pure decisions of the backup policy and the wording of progress.
 * Each row gives the facts and the expected answer, and the times are handed in as numbers, so no
 * result hangs on the real clock.
 */
import { expect, it } from "vitest";
import "../../../tests/setup/texts";
import type { BackupPinState, BackupState } from "../../wire/backup";
import { backupPinPlan, isSavedBackupProtected, restorePathFor, shouldAutoBackup } from "./policy";
import type { BackupProgress } from "./progress";
import { backupProgressLine } from "./texts";

const HOUR_MS = 3_600_000;
const EMPTY: BackupState = { type: "backup.backupEmpty" };
/**
 * Only the type and the PIN state matter to the decisions tested here, so the versions can stay
 * empty.
 */
const saved = (type: BackupPinState["type"] = "backupPinNone"): BackupState => ({
  type: "backup.backup",
  versions: [],
  wrappedRecoveryKey: "",
  pin: { type },
});

// At hour 24, one failure asks for a wait of 15 minutes: 23.8 is 12 minutes ago and too early,
// 23.7 is 18 minutes ago and enough. Three failures ask for an hour, and 99 are capped at a day. A
// success at 1 is a millisecond short of a day.
it.each([
  [{ lastSuccessAt: null }, true],
  [{ lastSuccessAt: 0 }, true],
  [{ lastSuccessAt: 1 }, false],
  [{ lastSuccessAt: 9999 * HOUR_MS }, true],
  [{ failedRuns: 1, lastFailureAt: 23.8 * HOUR_MS }, false],
  [{ failedRuns: 1, lastFailureAt: 23.7 * HOUR_MS }, true],
  [{ failedRuns: 3, lastFailureAt: 23.1 * HOUR_MS }, false],
  [{ failedRuns: 99, lastFailureAt: 0 }, true],
  [{ isWifi: false }, false],
  [{ enabled: false }, false],
])("a day after time began, with %j, an automatic backup is due: %s", (facts, isDue) => {
  // The row's facts are spread last, so they override these.
  const usual = { enabled: true, isWifi: true, lastSuccessAt: null, failedRuns: 0, lastFailureAt: null };
  expect(shouldAutoBackup({ ...usual, now: 24 * HOUR_MS, ...facts })).toBe(isDue);
});

// The clock stands at hour 48, so a start at hour 1 is 47 hours old and still within the grace.
it.each([
  ["nothing saved", EMPTY, false, null, false],
  ["an open question", saved(), false, null, true],
  ["a restore", saved(), true, null, false],
  ["a fresh start 47 hours ago", saved(), true, HOUR_MS, true],
  ["a fresh start 48 hours ago", saved(), true, 0, false],
  ["a fresh start by a clock that was years ahead", saved(), true, 99_999 * HOUR_MS, false],
])("protection of the saved backup after %s", (_, remote, hasOwnHistory, freshStartAt, isProtected) => {
  expect(isSavedBackupProtected({ remote, hasOwnHistory, freshStartAt, now: 48 * HOUR_MS })).toBe(
    isProtected,
  );
});

it.each([
  [false, "backupPinNone", "recovery"],
  [true, "backupPinLocked", "recovery"],
  [true, "backupPinSet", "cloudWithPin"],
  [true, "backupPinNone", "cloud"],
] as const)("cloud key %s and %s restore by %s", (hasCloudKey, type, path) => {
  expect(restorePathFor({ hasCloudKey, pin: { type } })).toBe(path);
});

// The local half counts only when the backup's PIN is set, as the locked row without an account
// PIN shows.
it.each([
  ["plain", EMPTY, false, false],
  ["protectAfter", EMPTY, true, true],
  ["local", saved("backupPinSet"), false, true],
  ["unlock", saved("backupPinSet"), true, false],
  ["protect", saved("backupPinLocked"), true, true],
  ["plain", saved("backupPinLocked"), false, true],
  ["protect", saved(), true, false],
])("plans %s (case %#)", (plan, remote, accountPinSet, hasLocalHalf) => {
  expect(backupPinPlan({ remote, accountPinSet, hasLocalHalf })).toBe(plan);
});

// A total of 0 must not break the percentage, and 9 of 3 must stop at 100.
it.each<[BackupProgress, string]>([
  [{ stage: "collecting", rows: 0 }, "Собираем историю…"],
  [{ stage: "importing", done: 500, total: 1234567 }, "Переносим историю: 500 из 1\u00A0234\u00A0567"],
  [{ stage: "uploading", done: 9, total: 0 }, "Загружаем 0%"],
  [{ stage: "downloading", done: 9, total: 3 }, "Скачиваем 100%"],
])("words %j", (progress, line) => expect(backupProgressLine(progress)).toContain(line));
