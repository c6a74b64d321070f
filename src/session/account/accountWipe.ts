import { getItem, multiRemove, removeItem, setItem } from "../../platform/keyValueStore";
import { sessionPorts } from "../ports";
import { ACCOUNT_STORAGE_KEYS, accountStorageKeyFor, backupSettingsKeyFor } from "./accountScope";

/** The sign-in form shows before the wipe is done, and the app may be closed then. This item names the account. */
const OWED_WIPE_KEY = "owedWipeAccountId";

const warnOfNote = (error: unknown) => console.warn("[account] отметка о зачистке недоступна:", error);

export const noteOwedWipe = (accountId: string) => setItem(OWED_WIPE_KEY, accountId).catch(warnOfNote);
export const readOwedWipe = () => getItem(OWED_WIPE_KEY).catch(warnOfNote);
export const forgetOwedWipe = () => removeItem(OWED_WIPE_KEY);

const WIPE_STEPS: readonly [label: string, run: (accountId: string) => Promise<void>][] = [
  ["закрытие базы", () => sessionPorts.closeDb()],
  ["база", (id) => sessionPorts.deleteDbFor(id)],
  ["медиа", (id) => sessionPorts.removeAccountMedia(id)],
  ["неотправленные файлы", () => sessionPorts.clearUnsentFiles()],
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

/**
 * Never rejects: what one step could not remove is no reason to leave the rest on the device. The next start tries it
 * once more.
 */
export async function wipeAccountData(accountId: string): Promise<void> {
  let isWhole = true;
  for (const [label, run] of WIPE_STEPS) {
    try {
      await run(accountId);
    } catch (error) {
      console.warn(`[account] зачистка (${label}) не удалась:`, error);
      isWhole = false;
    }
  }
  if (isWhole) await forgetOwedWipe().catch(warnOfNote);
}
