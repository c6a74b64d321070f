import { getItem, removeItem, setItem } from "../../platform/keyValueStore";

const ACTIVE_ACCOUNT_KEY = "activeAccountId";

/**
 * These are all items that are stored per account. The account wipe removes exactly these, so a new one must
 * be listed here.
 */
export const ACCOUNT_STORAGE_KEYS = [
  "callHistory",
  "callHistorySeenAt",
  "groupCallInvite",
  "userDirectory",
  "account.limits",
  "serviceChat",
  "updatesCursor",
  "lastPhoneBookSyncAt",
  "owedLiveStops",
  "owedHangUps",
  "owedDeletions",
  "owedConsentWithdrawal",
  "owedLinkHistory",
  "owedLinkSkips",
  "owedListEntries",
  "pinOfferPostponedAt",
  "pinOfferDeclined",
  "streakStageSeen",
  "phoneAttempt",
] as const;

export type AccountStorageKey = (typeof ACCOUNT_STORAGE_KEYS)[number];

export const accountStorageKeyFor = (key: AccountStorageKey, accountId: string) => `${key}.${accountId}`;
export const dbNameFor = (accountId: string) => `chats_${accountId}.db`;
export const dbKeychainServiceFor = (accountId: string) => `com.dozezer.chatdb.${accountId}`;
export const pickleKeychainServiceFor = (accountId: string) => `com.dozezer.olmpickle.${accountId}`;
export const e2eePrefixFor = (accountId: string) => `e2ee.${accountId}.`;
export const mediaRootFor = (accountId: string, baseDir: string) => `${baseDir}/chat-media/${accountId}`;
export const backupSettingsKeyFor = (accountId: string) => `backup.settings.${accountId}`;

/** Undefined: not read from storage yet. Null: no account is active. */
let activeAccountId: string | null | undefined;

/** Fails with the storage. */
export async function readAccountScope(): Promise<string | null> {
  if (activeAccountId !== undefined) return activeAccountId;
  const stored = await getItem(ACTIVE_ACCOUNT_KEY);
  // A sign-in or sign-out that finished during the read is newer than the read, and wins.
  if (activeAccountId === undefined) activeAccountId = stored;
  return activeAccountId;
}

export async function ensureAccountScope(): Promise<string | null> {
  try {
    return await readAccountScope();
  } catch (error) {
    console.warn("[account] активный аккаунт не прочитан:", error);
    return null;
  }
}

export async function requireAccountScope(): Promise<string> {
  const accountId = await ensureAccountScope();
  if (!accountId) throw new Error("accountScope: нет активного аккаунта");
  return accountId;
}

/** Does not read storage: null until `ensureAccountScope` or a sign-in has run. */
export function getActiveAccount(): string | null {
  return activeAccountId ?? null;
}

export async function setActiveAccount(accountId: string): Promise<void> {
  await setItem(ACTIVE_ACCOUNT_KEY, accountId);
  activeAccountId = accountId;
}

export async function clearActiveAccount(): Promise<void> {
  await removeItem(ACTIVE_ACCOUNT_KEY);
  activeAccountId = null;
}

export async function getAccountItem(key: AccountStorageKey): Promise<string | null> {
  const owner = await ensureAccountScope();
  return owner ? getItem(accountStorageKeyFor(key, owner)) : null;
}

export async function setAccountItem(key: AccountStorageKey, value: string): Promise<void> {
  const owner = await ensureAccountScope();
  if (owner) await setItem(accountStorageKeyFor(key, owner), value);
}

export async function removeAccountItem(key: AccountStorageKey): Promise<void> {
  const owner = await ensureAccountScope();
  if (owner) await removeItem(accountStorageKeyFor(key, owner));
}
