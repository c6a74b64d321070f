import { isRecord, type JsonRecord, parseJson } from "../../foundation/json";
import { getItem, setItem } from "../../platform/keyValueStore";
import { backupSettingsKeyFor } from "../../session/account/accountScope";
import { createAccountStore } from "../../session/account/accountStore";
import { readOncePerStay, type Stay } from "../../session/account/stay";
import type { BackupState } from "../../wire/backup";
import { type BackupPinReason, savedBackupOf } from "./policy";
import type { BackupProgress } from "./progress";

/** These are stored for each user, and outlive a sign-out. */
export interface BackupSettings {
  autoEnabled: boolean;
  lastSuccessAt: number | null;
  /** The automatic runs that have failed since the last success. */
  failedRuns: number;
  lastFailureAt: number | null;
  freshStartAt: number | null;
}

export interface BackupStore extends BackupSettings {
  /** The settings are this user's. */
  userId: string | null;
  remote: BackupState | null;
  /** The user has restored, moved or declined the saved history, or there is none. `restoreQuestion.ts` knows. */
  hasOwnHistory: boolean;
  /** The user is asked what becomes of the saved backup. */
  isRestoreOffered: boolean;
  activity: "idle" | "backingUp";
  progress: BackupProgress | null;
  /** The last run stopped for want of the PIN. */
  pinNeeded: BackupPinReason | null;
  /** A recovery key has taken the place of the user's, who has not seen it yet. */
  hasNewRecoveryKey: boolean;
  /** They have been told of it, and the next start tells them again. */
  isNewRecoveryKeyPutOff: boolean;

  /** Fails when the storage does: an automatic backup that is switched off must not pass for one that is on. */
  hydrate(): Promise<void>;
  setRemote(remote: BackupState): void;
  /** It holds until the sign-out. */
  noteOwnHistory(): void;
  offerRestore(): void;
  setActivity(activity: BackupStore["activity"]): void;
  setProgress(progress: BackupProgress | null): void;
  setPinNeeded(reason: BackupPinReason | null): void;
  setHasNewRecoveryKey(hasNew: boolean): void;
  putOffNewRecoveryKey(): void;
  update(settings: Partial<BackupSettings>): Promise<void>;
}

/** It gives nothing once the stay is over. */
export type OwnBackupStore = () => BackupStore | undefined;

const EMPTY = {
  ...settingsFrom({}),
  userId: null,
  remote: null,
  hasOwnHistory: false,
  isRestoreOffered: false,
  activity: "idle",
  progress: null,
  pinNeeded: null,
  hasNewRecoveryKey: false,
  isNewRecoveryKeyPutOff: false,
} as const;

/** It reads once for each stay: a second read would set a running backup back to "idle". */
const readSettings = readOncePerStay(async (stay) => {
  const { userId } = stay;
  const stored = parseJson(await getItem(backupSettingsKeyFor(userId)));
  const record = isRecord(stored) ? stored : {};
  // An earlier build kept the answer in this record, from which the next write removes it.
  const hasOwnHistory = record.restoreResolved === true;
  if (!stay.isOver) useBackupStore.setState({ ...EMPTY, ...settingsFrom(record), hasOwnHistory, userId });
});

export const useBackupStore = createAccountStore<BackupStore>((set, get) => ({
  ...EMPTY,

  hydrate: readSettings,

  setRemote(remote) {
    set({ remote });
    // The PIN has been removed elsewhere, so nothing waits for it any more.
    const isProtected = savedBackupOf(remote)?.pin.type === "backupPinSet";
    if (!isProtected && get().pinNeeded === "continue") set({ pinNeeded: null });
  },
  noteOwnHistory: () => set({ hasOwnHistory: true, isRestoreOffered: false }),
  offerRestore: () => set({ isRestoreOffered: true }),
  setActivity: (activity) => set({ activity, progress: null }),
  setProgress: (progress) => set({ progress }),
  setPinNeeded: (pinNeeded) => set({ pinNeeded }),
  setHasNewRecoveryKey: (hasNewRecoveryKey) =>
    set({ hasNewRecoveryKey, isNewRecoveryKeyPutOff: hasNewRecoveryKey && get().isNewRecoveryKeyPutOff }),
  putOffNewRecoveryKey: () => set({ isNewRecoveryKeyPutOff: true }),

  async update(settings) {
    set(settings);
    const { userId } = get();
    if (!userId) return;
    await setItem(backupSettingsKeyFor(userId), JSON.stringify(settingsFrom({ ...get() }))).catch((error) =>
      console.warn("[backup] настройки копии не сохранились:", error),
    );
  },
}));

/** Loads the user's settings first. */
export async function backupStoreOf(stay: Stay): Promise<OwnBackupStore> {
  await useBackupStore.getState().hydrate();
  return () => (stay.isOver ? undefined : useBackupStore.getState());
}

function settingsFrom(record: JsonRecord): BackupSettings {
  const numberIn = (value: unknown) => (typeof value === "number" ? value : null);
  return {
    autoEnabled: record.autoEnabled !== false,
    lastSuccessAt: numberIn(record.lastSuccessAt),
    failedRuns: numberIn(record.failedRuns) ?? 0,
    lastFailureAt: numberIn(record.lastFailureAt),
    freshStartAt: numberIn(record.freshStartAt),
  };
}
