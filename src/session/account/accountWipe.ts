import { multiRemove, removeItem } from "../../platform/keyValueStore";
import { sessionPorts } from "../ports";
import { ACCOUNT_STORAGE_KEYS, accountStorageKeyFor, backupSettingsKeyFor } from "./accountScope";

const WIPE_STEPS: readonly [label: string, run: (accountId: string) => Promise<void>][] = [
  ["закрытие базы", () => sessionPorts.closeDb()],
  ["база", (id) => sessionPorts.deleteDbFor(id)],
  ["медиа", (id) => sessionPorts.removeAccountMedia(id)],
  ["ключи e2ee", (id) => sessionPorts.wipeEncryptionKeys(id)],
  ["кэш аватаров", () => sessionPorts.clearAvatarDiskCache()],
  ["видео настроений", () => sessionPorts.clearMoodVideoCache()],
  ["снимки карт", () => sessionPorts.clearLocationSnapshots()],
  [
    "локальные снимки аккаунта",
    (id) => multiRemove(ACCOUNT_STORAGE_KEYS.map((key) => accountStorageKeyFor(key, id))),
  ],
  ["настройки резервной копии", (id) => removeItem(backupSettingsKeyFor(id))],
];

/** Never rejects: what one step could not remove is no reason to leave the rest on the device. */
export async function wipeAccountData(accountId: string): Promise<void> {
  for (const [label, run] of WIPE_STEPS) {
    try {
      await run(accountId);
    } catch (error) {
      console.warn(`[account] зачистка (${label}) не удалась:`, error);
    }
  }
}
