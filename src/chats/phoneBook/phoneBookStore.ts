// This folder reads the device's phone book, with the user's consent. Its numbers go to the server, which finds
// the people who saved each other. Its names stay on the device, where lists show them.

import { chatDbLazy } from "../../chatdata/db/handle";
import { bestEffort } from "../../foundation/async/bestEffort";
import { now } from "../../platform/clock";
import { getItem, setItem } from "../../platform/keyValueStore";
import { create } from "../../platform/store";
import { getAccountItem, setAccountItem } from "../../session/account/accountScope";
import { readOncePerStay } from "../../session/account/stay";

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
}

const readSettings = readOncePerStay(async (stay) => {
  const [time, enabled] = await stay.within(
    Promise.all([getAccountItem("lastPhoneBookSyncAt"), getItem(SYNC_ENABLED_KEY)]),
  );
  usePhoneBookStore.setState({ lastSyncAt: time ? Number(time) : null, syncEnabled: enabled !== "0" });
});

/** Reads the upload switch and the time of the last upload, which mean nothing before. Never fails. */
export async function whenPhoneBookLoaded(): Promise<void> {
  await readSettings().catch((error) => {
    console.warn("[phonebook] настройки не прочитались:", error);
    // The user may have switched the upload off, so it stays off until the switch has been read.
    usePhoneBookStore.setState({ syncEnabled: false });
  });
}

export async function isPhoneBookDue(): Promise<boolean> {
  await whenPhoneBookLoaded();
  const { syncEnabled, lastSyncAt } = usePhoneBookStore.getState();
  // The clock may have been put back since.
  return syncEnabled && (!lastSyncAt || Math.abs(now() - lastSyncAt) > SYNC_INTERVAL_MS);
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
}));
