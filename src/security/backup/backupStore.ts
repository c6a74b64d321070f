import { quietly } from "../../foundation/async/quietly";
import { isRecord } from "../../foundation/json";
import { getItem, setItem } from "../../platform/keyValueStore";
import { backupSettingsKeyFor } from "../../session/account/accountScope";
import { createAccountStore } from "../../session/account/accountStore";
import { keepForAccount } from "../../session/account/keepForAccount";
import type { Stay } from "../../session/account/stay";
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

/** An earlier build kept the answer about the saved history here, from where the next change removes it. */
interface StoredSettings extends BackupSettings {
  restoreResolved?: true;
}

export interface BackupStore extends BackupSettings {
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

const settings = keepForAccount(
  {
    name: "backup.settings",
    read: (accountId) => getItem(backupSettingsKeyFor(accountId)),
    write: (text, accountId) => setItem(backupSettingsKeyFor(accountId), text),
  },
  parseSettings,
  ({ restoreResolved, ...shown }) =>
    useBackupStore.setState(restoreResolved ? { ...shown, hasOwnHistory: true } : shown),
);

export const useBackupStore = createAccountStore<BackupStore>((set, get) => ({
  ...parseSettings(undefined),
  remote: null,
  hasOwnHistory: false,
  isRestoreOffered: false,
  activity: "idle",
  progress: null,
  pinNeeded: null,
  hasNewRecoveryKey: false,
  isNewRecoveryKeyPutOff: false,

  hydrate: async () => void (await settings().read()),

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

  async update(changes) {
    await quietly(settings().change(({ restoreResolved, ...stored }) => ({ ...stored, ...changes })));
  },
}));

/** Loads the user's settings first. */
export async function backupStoreOf(stay: Stay): Promise<OwnBackupStore> {
  await useBackupStore.getState().hydrate();
  return () => (stay.isOver ? undefined : useBackupStore.getState());
}

function parseSettings(stored: unknown): StoredSettings {
  const record = isRecord(stored) ? stored : {};
  const numberIn = (value: unknown) => (typeof value === "number" ? value : null);
  return {
    autoEnabled: record.autoEnabled !== false,
    lastSuccessAt: numberIn(record.lastSuccessAt),
    failedRuns: numberIn(record.failedRuns) ?? 0,
    lastFailureAt: numberIn(record.lastFailureAt),
    freshStartAt: numberIn(record.freshStartAt),
    ...(record.restoreResolved === true && { restoreResolved: true }),
  };
}
