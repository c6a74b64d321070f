// This folder reads the device's phone book, with the user's consent. Its numbers go to the server, which finds
// the people who saved each other. Its names stay on the device, where lists show them.

import { chatDbLazy } from "../../chatdata/db/handle";
import { bestEffort } from "../../foundation/async/bestEffort";
import { now } from "../../platform/clock";
import { getItem, setItem } from "../../platform/keyValueStore";
import { create } from "../../platform/store";
import { getAccountItem, setAccountItem } from "../../session/account/accountScope";

export const PHONE_BOOK_KV_KEY = "phoneBook.byPhone";
/** The switch belongs to the device, the time of the last upload to the account. */
const SYNC_ENABLED_KEY = "phoneBookSyncEnabled";
const SYNC_INTERVAL_MS = 72 * 60 * 60 * 1000;

/** The names in the device's phone book, by the digits of the number as it is stored there. */
export type BookByPhone = Readonly<Record<string, string>>;

export const EMPTY_PHONE_BOOK: BookByPhone = {};

export interface PhoneBookState {
  /** Null, 0 and NaN all mean never. */
  lastSyncAt: number | null;
  isSyncing: boolean;
  syncEnabled: boolean;
  bookByPhone: BookByPhone;
  setBookByPhone(book: BookByPhone): void;
  /** Reads the stored names, unless some have been set already. Never fails. */
  hydrateBook(): Promise<void>;
  setLastSyncAt(ms: number): void;
  setSyncing(isSyncing: boolean): void;
  setSyncEnabled(enabled: boolean): void;
  shouldSync(): boolean;
  /** Reads the time of the last upload and the upload switch. */
  load(): Promise<void>;
}

const runningLoads = new Set<Promise<unknown>>();

/** While a load runs, `syncEnabled` may still be the default instead of the user's choice. Never rejects. */
export async function whenPhoneBookLoaded(): Promise<void> {
  await Promise.allSettled(runningLoads);
}

function isNamePair(item: unknown): item is [string, string] {
  return Array.isArray(item) && typeof item[0] === "string" && typeof item[1] === "string";
}

export const usePhoneBookStore = create<PhoneBookState>()((set, get) => ({
  lastSyncAt: null,
  isSyncing: false,
  syncEnabled: true,
  bookByPhone: EMPTY_PHONE_BOOK,

  setBookByPhone(bookByPhone) {
    set({ bookByPhone });
    const pairs = JSON.stringify(Object.entries(bookByPhone));
    bestEffort(chatDbLazy.setKv(PHONE_BOOK_KV_KEY, pairs), "[phonebook] снимок книги не записался:");
  },

  async hydrateBook() {
    try {
      const pairs: unknown = JSON.parse((await chatDbLazy.getKv(PHONE_BOOK_KV_KEY)) || "null");
      if (!Array.isArray(pairs) || get().bookByPhone !== EMPTY_PHONE_BOOK) return;
      set({ bookByPhone: Object.fromEntries(pairs.filter(isNamePair)) });
    } catch (error) {
      console.warn("[phonebook] снимок книги не прочитался:", error);
    }
  },

  setLastSyncAt(lastSyncAt) {
    const write = setAccountItem("lastPhoneBookSyncAt", String(lastSyncAt));
    bestEffort(write, "[phonebook] время синхронизации не записалось:");
    set({ lastSyncAt });
  },

  setSyncing: (isSyncing) => set({ isSyncing }),

  setSyncEnabled(syncEnabled) {
    bestEffort(setItem(SYNC_ENABLED_KEY, syncEnabled ? "1" : "0"), "[phonebook] переключатель не записался:");
    set({ syncEnabled });
  },

  shouldSync() {
    const { syncEnabled, lastSyncAt } = get();
    return syncEnabled && (!lastSyncAt || now() - lastSyncAt > SYNC_INTERVAL_MS);
  },

  load() {
    const loading = Promise.all([getAccountItem("lastPhoneBookSyncAt"), getItem(SYNC_ENABLED_KEY)]).then(
      ([time, enabled]) => set({ lastSyncAt: time ? Number(time) : null, syncEnabled: enabled !== "0" }),
      (error: unknown) => {
        // The user may have switched the upload off, so it stays off until the switch has been read.
        set({ syncEnabled: false });
        throw error;
      },
    );
    runningLoads.add(loading);
    return loading.finally(() => runningLoads.delete(loading));
  },
}));
