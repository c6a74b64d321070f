// This folder reads the device's phone book, with the user's consent. Its numbers go to the server, which finds
// the people who saved each other. Its names stay on the device, where lists show them.

import { chatDbLazy } from "../../chatdata/db/handle";
import { bestEffort } from "../../foundation/async/bestEffort";
import { quietly } from "../../foundation/async/quietly";
import { keepSetting } from "../../foundation/settings";
import { now } from "../../platform/clock";
import { create } from "../../platform/store";
import { accountItem, keepForAccount } from "../../session/account/keepForAccount";

export const PHONE_BOOK_KV_KEY = "phoneBook.byPhone";
const SYNC_INTERVAL_MS = 72 * 60 * 60 * 1000;

/** The names in the device's phone book, by the digits of the number as it is stored there. */
export type BookByPhone = Readonly<Record<string, string>>;

export const EMPTY_PHONE_BOOK: BookByPhone = {};

export interface PhoneBookState {
  isSyncing: boolean;
  syncEnabled: boolean;
  bookByPhone: BookByPhone;
  setBookByPhone(book: BookByPhone): void;
  /** Reads the stored names, unless some have been set already. Never fails. */
  hydrateBook(): Promise<void>;
  setSyncing(isSyncing: boolean): void;
  setSyncEnabled(enabled: boolean): void;
}

/** 1 or 0. The user may have switched the upload off, so none begins before this has been read. */
export const uploadSwitch = keepSetting(
  "phoneBookSyncEnabled",
  (stored) => (stored === 0 ? 0 : 1),
  (isOn) => usePhoneBookStore.setState({ syncEnabled: isOn === 1 }),
);

/** 0 means never. */
export const lastSyncAt = keepForAccount(accountItem("lastPhoneBookSyncAt"), (stored) => Number(stored) || 0);

/** Never fails. */
export async function isPhoneBookDue(): Promise<boolean> {
  const [isOn, lastAt = 0] = (await quietly(Promise.all([uploadSwitch.read(), lastSyncAt().read()]))) ?? [];
  // The clock may have been put back since.
  return isOn === 1 && Math.abs(now() - lastAt) > SYNC_INTERVAL_MS;
}

function isNamePair(item: unknown): item is [string, string] {
  return Array.isArray(item) && typeof item[0] === "string" && typeof item[1] === "string";
}

export const usePhoneBookStore = create<PhoneBookState>()((set, get) => ({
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

  setSyncing: (isSyncing) => set({ isSyncing }),
  setSyncEnabled: (syncEnabled) => void uploadSwitch.change(() => (syncEnabled ? 1 : 0)),
}));
