import { isRecord, type JsonRecord, parseJson } from "../../foundation/json";
import { getItem, setItem } from "../../platform/keyValueStore";
import { create } from "../../platform/store";
import { backupSettingsKeyFor } from "../../session/account/accountScope";
import { myUserId } from "../../session/account/myUserId";
import type { BackupState } from "../../wire/backup";
import type { BackupPinReason } from "./policy";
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
  /** The user has restored or declined what the server has, or it has nothing. `restoreQuestion.ts` knows. */
  restoreResolved: boolean;
  activity: "idle" | "backingUp";
  progress: BackupProgress | null;
  /** The last run stopped for want of the PIN. */
  pinNeeded: BackupPinReason | null;
  /** A recovery key has taken the place of the user's, who has not seen it yet. */
  hasNewRecoveryKey: boolean;

  hydrate(userId: string): Promise<void>;
  setRemote(remote: BackupState): void;
  setRestoreResolved(isResolved: boolean): void;
  setActivity(activity: BackupStore["activity"]): void;
  setProgress(progress: BackupProgress | null): void;
  setPinNeeded(reason: BackupPinReason | null): void;
  setHasNewRecoveryKey(hasNew: boolean): void;
  update(settings: Partial<BackupSettings>): Promise<void>;
  clear(): void;
}

/** It gives nothing once the run's user has signed out. */
export type OwnBackupStore = () => BackupStore | undefined;

const EMPTY = {
  ...settingsFrom({}),
  userId: null,
  remote: null,
  restoreResolved: false,
  activity: "idle",
  progress: null,
  pinNeeded: null,
  hasNewRecoveryKey: false,
} as const;

/** The read of one sign-in. The object itself is the token of that sign-in. */
let loading: { userId: string; done: Promise<void> } | undefined;

export const useBackupStore = create<BackupStore>()((set, get) => ({
  ...EMPTY,

  // It reads once for a sign-in: a second read would set a running backup back to "idle".
  hydrate(userId) {
    if (loading?.userId === userId) return loading.done;
    const done = readRecord(userId).then((record) => {
      // An earlier build kept the answer in this record, from which the next write removes it.
      const restoreResolved = record.restoreResolved === true;
      if (loading?.done === done) set({ ...EMPTY, ...settingsFrom(record), restoreResolved, userId });
    });
    loading = { userId, done };
    return done;
  },

  setRemote: (remote) => set({ remote }),
  setRestoreResolved: (restoreResolved) => set({ restoreResolved }),
  setActivity: (activity) => set({ activity, progress: null }),
  setProgress: (progress) => set({ progress }),
  setPinNeeded: (pinNeeded) => set({ pinNeeded }),
  setHasNewRecoveryKey: (hasNewRecoveryKey) => set({ hasNewRecoveryKey }),

  async update(settings) {
    set(settings);
    const { userId } = get();
    if (!userId) return;
    await setItem(backupSettingsKeyFor(userId), JSON.stringify(settingsFrom({ ...get() }))).catch((error) =>
      console.warn("[backup] настройки копии не сохранились:", error),
    );
  },

  clear() {
    loading = undefined;
    set(EMPTY);
  },
}));

/** A run takes this at its start. It gives the store until the next sign-out, and nothing from then on. */
export function backupStoreOfThisSignIn(): OwnBackupStore {
  const token = loading;
  return () => (loading === token ? useBackupStore.getState() : undefined);
}

/** Loads the user's settings first. */
export async function backupStoreOf(userId: string): Promise<OwnBackupStore> {
  if (myUserId() !== userId) return () => undefined;
  const loaded = useBackupStore.getState().hydrate(userId);
  const store = backupStoreOfThisSignIn();
  await loaded;
  return store;
}

async function readRecord(userId: string): Promise<JsonRecord> {
  try {
    const record = parseJson(await getItem(backupSettingsKeyFor(userId)));
    return isRecord(record) ? record : {};
  } catch (error) {
    console.warn("[backup] настройки копии не прочитались:", error);
    return {};
  }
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
