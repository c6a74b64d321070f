import { isRecord, parseJson } from "../../foundation/json";
import { getItem, setItem } from "../../platform/keyValueStore";
import { create } from "../../platform/store";
import { backupSettingsKeyFor } from "../../session/account/accountScope";
import { perStay } from "../../session/account/stay";
import type { BackupState } from "../../wire/backup";
import type { BackupPinReason } from "./policy";
import type { BackupProgress } from "./progress";

/** These are stored for each user, and outlive a sign-out. */
export interface BackupSettings {
  autoEnabled: boolean;
  lastSuccessAt: number | null;
  /** The user has restored or declined the saved backup on this device, or there was none. */
  restoreResolved: boolean;
  freshStartAt: number | null;
}

export interface BackupStore extends BackupSettings {
  /** The settings are this user's. */
  userId: string | null;
  remote: BackupState | null;
  activity: "idle" | "backingUp";
  progress: BackupProgress | null;
  /** The last run stopped for want of the PIN. */
  pinNeeded: BackupPinReason | null;

  hydrate(): Promise<void>;
  setRemote(remote: BackupState): void;
  setActivity(activity: BackupStore["activity"]): void;
  setProgress(progress: BackupProgress | null): void;
  setPinNeeded(reason: BackupPinReason | null): void;
  update(settings: Partial<BackupSettings>): Promise<void>;
  clear(): void;
}

const EMPTY = {
  ...settingsFrom(undefined),
  userId: null,
  remote: null,
  activity: "idle",
  progress: null,
  pinNeeded: null,
} as const;

/** It reads once for each stay: a second read would set a running backup back to "idle". */
const settingsRead = perStay(async (stay) => {
  const settings = await readSettings(stay.userId);
  if (!stay.isOver) useBackupStore.setState({ ...EMPTY, ...settings, userId: stay.userId });
});

export const useBackupStore = create<BackupStore>()((set, get) => ({
  ...EMPTY,

  hydrate: () => settingsRead(),

  setRemote: (remote) => set({ remote }),
  setActivity: (activity) => set({ activity, progress: null }),
  setProgress: (progress) => set({ progress }),
  setPinNeeded: (pinNeeded) => set({ pinNeeded }),

  async update(settings) {
    set(settings);
    const { userId } = get();
    if (!userId) return;
    await setItem(backupSettingsKeyFor(userId), JSON.stringify(settingsFrom(get()))).catch((error) =>
      console.warn("[backup] настройки копии не сохранились:", error),
    );
  },

  clear: () => set(EMPTY),
}));

async function readSettings(userId: string): Promise<BackupSettings> {
  try {
    return settingsFrom(parseJson(await getItem(backupSettingsKeyFor(userId))));
  } catch (error) {
    console.warn("[backup] настройки копии не прочитались:", error);
    return settingsFrom(undefined);
  }
}

function settingsFrom(stored: unknown): BackupSettings {
  const { autoEnabled, lastSuccessAt, restoreResolved, freshStartAt } = isRecord(stored) ? stored : {};
  return {
    autoEnabled: autoEnabled !== false,
    lastSuccessAt: typeof lastSuccessAt === "number" ? lastSuccessAt : null,
    restoreResolved: restoreResolved === true,
    freshStartAt: typeof freshStartAt === "number" ? freshStartAt : null,
  };
}
