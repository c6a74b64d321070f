/*
 * Uploads the distinct numbers of the phone book in batches and then confirms the import. One
 * `Upload` record goes through all the steps: it ties the work to the session in which it began,
 * and its progress tells the stall and failure reports how far the work got. The store's
 * `isSyncing` flag keeps a second upload from starting beside the first. Consent is checked again
 * around the requests, and errors are turned into an outcome instead of reaching the caller.
 */
import { trackError } from "../../foundation/diagnostics/analytics";
import { chunks } from "../../foundation/lists";
import { now, setTimer } from "../../platform/clock";
import { getAllContacts } from "../../platform/phoneBook";
import { useAuthStore } from "../../session/account/authStore";
import { currentStay, type Stay } from "../../session/account/stay";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import { logContacts } from "./log";
import { requestContactsPermission } from "./permission";
import { phoneBookApi } from "./phoneBookApi";
import { isPhoneBookDue, lastSyncAt, uploadSwitch, usePhoneBookStore } from "./phoneBookStore";
import { describeSyncFailure, describeSyncProgress, type SyncProgress } from "./syncProgress";

const STALL_REPORT_MS = 120_000;

export type PhoneBookSyncOutcome = "skipped" | "no-permission" | "empty" | "synced" | "failed";

interface Upload {
  stay: Stay;
  /** Absent until the permission has been given. */
  progress?: SyncProgress;
}

let latestUpload: Promise<unknown> = Promise.resolve();

/** Resolves when no upload runs. Never rejects. */
export async function whenPhoneBookUploadEnded(): Promise<void> {
  await latestUpload;
}

/** Sends every valid number of the book, and nothing else of it. Never rejects. */
export async function syncPhoneBook({ interactive = true } = {}): Promise<PhoneBookSyncOutcome> {
  const { isSyncing, syncEnabled, setSyncing } = usePhoneBookStore.getState();
  // Nothing is awaited between this check and `setSyncing(true)`, so two calls in the same turn
  // cannot both begin. A skipped call returns before it touches `latestUpload`, which goes on
  // standing for the running upload.
  if (isSyncing || !syncEnabled) return "skipped";
  setSyncing(true);
  // The stay is taken before the permission prompt, so a sign-out while the prompt is open ends
  // the consent too.
  const upload: Upload = { stay: currentStay() };
  const outcome = askAndUpload(upload, interactive)
    .catch((error) => reportFailure(upload, error))
    .finally(() => setSyncing(false));
  latestUpload = outcome;
  return outcome;
}

/** For whatever happens often: the book goes to the server every three days. Never rejects. */
export async function syncPhoneBookIfDue(): Promise<PhoneBookSyncOutcome> {
  return (await isPhoneBookDue()) ? syncPhoneBook({ interactive: false }) : "skipped";
}

async function askAndUpload(upload: Upload, interactive: boolean): Promise<PhoneBookSyncOutcome> {
  if (!(await requestContactsPermission({ interactive }))) return "no-permission";
  upload.progress = { stage: "read" };
  // The timer starts after the permission step, so the time a user spends on the prompt does not
  // count as a stall. It reports and leaves the upload running.
  const cancelStallReport = setTimer(() => reportStall(upload), STALL_REPORT_MS);
  try {
    const numbers = await readNumbers();
    upload.progress = { stage: "read", entries: numbers.length };
    return numbers.length === 0 ? "empty" : await sendNumbers(upload, numbers);
  } finally {
    cancelStallReport();
  }
}

async function readNumbers(): Promise<string[]> {
  const [contacts, { distinctNumbers }] = await Promise.all([getAllContacts(), import("./numbers")]);
  return distinctNumbers(contacts, useAuthStore.getState().user?.phoneNumber);
}

async function sendNumbers(upload: Upload, numbers: readonly string[]): Promise<PhoneBookSyncOutcome> {
  const entries = numbers.length;
  const batches = chunks(numbers, Math.ceil(useAppConfigStore.getState().config.contactsSyncBatchSize));
  // A rejection here ends the upload before the first batch leaves the phone. The checks below
  // read the store, not this result.
  await uploadSwitch.read();

  // Each answer's hash goes out with the next batch, so the batches cannot run side by side. Three
  // batches send null, the first hash and the second, and the third hash is confirmed.
  let importHash: string | null = null;
  for (const [index, batch] of batches.entries()) {
    if (!hasConsent(upload)) return "skipped";
    upload.progress = { stage: "import", entries, batch: index + 1, batches: batches.length };
    ({ importHash } = (await phoneBookApi.importContacts(importHash, batch)).data);
  }

  if (importHash === null || !hasConsent(upload)) return "skipped";
  upload.progress = { stage: "confirm", entries };
  await phoneBookApi.confirmImport(importHash);
  if (!hasConsent(upload)) return "skipped";
  const syncedAt = now();
  // The time is fixed beforehand, and the outcome does not wait for this write.
  void lastSyncAt().change(() => syncedAt);
  return "synced";
}

/** The consent was one user's, and may be withdrawn while the upload runs. */
function hasConsent({ stay }: Upload): boolean {
  return usePhoneBookStore.getState().syncEnabled && !stay.isOver;
}

function reportStall({ progress }: Upload): void {
  if (!progress) return;
  const text = describeSyncProgress(progress);
  trackError("phonebook_sync_stalled", text);
  logContacts(`синхронизация висит: ${text}`);
}

function reportFailure(upload: Upload, error: unknown): PhoneBookSyncOutcome {
  console.warn("Phone book sync failed:", error);
  // A sign-out fails the request that is under way, and that is no fault of the upload.
  if (!hasConsent(upload)) return "skipped";
  const { progress } = upload;
  if (progress) trackError("phonebook_sync_failed", describeSyncFailure(progress, error));
  return "failed";
}
