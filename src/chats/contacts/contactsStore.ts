import { trackActivity } from "../../chatdata/connection/connectionStore";
import { chatDbLazy } from "../../chatdata/db/handle";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { onlyLatest } from "../../foundation/async/onlyLatest";
import { isRecord, parseJson } from "../../foundation/json";
import { create } from "../../platform/store";
import { currentStay, oneRunPerStay, type Stay } from "../../session/account/stay";
import type { ContactEntry } from "../../wire/contacts";
import { contactsApi } from "./contactsApi";

export const CONTACTS_KV_KEY = "contacts.snapshot";

/** In the server's order, with the rows as it sent them. */
export interface ContactsSnapshot {
  contacts: ContactEntry[];
  incoming: ContactEntry[];
  outgoing: ContactEntry[];
}

export interface ContactsState extends ContactsSnapshot {
  /** The snapshot has been looked for, whether or not there was one. */
  hydrated: boolean;
  /** The lists come from a snapshot or from the server, so empty ones mean that there is nobody. */
  everLoaded: boolean;
  refreshing: boolean;
  /** Rises whenever the set of blocked users may have changed. */
  blockedRevision: number;
  /** Reads anew at every call, and never fails. */
  hydrate(): Promise<void>;
  /** Callers share a read that is under way. */
  refresh(): Promise<void>;
  refreshQuietly(): Promise<void>;
  /**
   * Call this after a change: a read that is under way may be older than the change, so another read follows
   * it.
   */
  refreshAfterChange(): Promise<void>;
  markBlockedStale(): void;
  clear(options?: { keepDisk?: boolean }): Promise<void>;
}

const NOBODY: ContactsSnapshot = { contacts: [], incoming: [], outgoing: [] };

function isSnapshot(value: unknown): value is ContactsSnapshot {
  return isRecord(value) && [value.contacts, value.incoming, value.outgoing].every(Array.isArray);
}

function stateFromStored(text: string | undefined): Partial<ContactsState> {
  if (text === undefined) return {};
  const stored = parseJson(text);
  if (!isSnapshot(stored)) return NOBODY;
  return {
    contacts: stored.contacts,
    incoming: stored.incoming,
    outgoing: stored.outgoing,
    everLoaded: true,
  };
}

async function fetchLists() {
  const [{ data: accepted }, { data: requests }] = await Promise.all([
    contactsApi.getContacts(),
    contactsApi.getRequests(),
  ]);
  return {
    snapshot: { contacts: accepted.contacts, incoming: requests.incoming, outgoing: requests.outgoing },
    users: [...accepted.users, ...requests.users],
  };
}

export const useContactsStore = create<ContactsState>()((set, get) => {
  // Whatever sets the lists calls this, so that a slow read of the snapshot cannot undo it.
  const replaceLists = onlyLatest();

  async function readFromServer(stay: Stay) {
    set({ refreshing: true });
    try {
      const { snapshot, users } = await fetchLists();
      // The cards are stored before the lists, so that no row is drawn without its name.
      useUserDirectoryStore.getState().rememberUsers(users);
      replaceLists();
      set({ ...snapshot, hydrated: true, everLoaded: true, refreshing: false });
      chatDbLazy
        .setKv(CONTACTS_KV_KEY, JSON.stringify(snapshot))
        .catch((error) => console.warn("[contacts] снапшот не записался:", error));
    } catch (error) {
      if (!stay.isOver) set({ refreshing: false });
      throw error;
    }
  }

  return {
    ...NOBODY,
    hydrated: false,
    everLoaded: false,
    refreshing: false,
    blockedRevision: 0,

    async hydrate() {
      const isLatest = replaceLists();
      const text = await chatDbLazy.getKv(CONTACTS_KV_KEY).catch(() => undefined);
      if (isLatest()) set({ ...stateFromStored(text ?? undefined), hydrated: true });
    },

    refresh: oneRunPerStay((stay) => trackActivity("contacts.refresh", () => readFromServer(stay))),

    refreshQuietly: () =>
      get()
        .refresh()
        .catch(() => undefined),

    async refreshAfterChange() {
      const stay = currentStay();
      if (get().refreshing) await get().refreshQuietly();
      if (!stay.isOver) await get().refresh();
    },

    markBlockedStale: () => set({ blockedRevision: get().blockedRevision + 1 }),

    async clear({ keepDisk = false } = {}) {
      replaceLists();
      set({ ...NOBODY, hydrated: true, everLoaded: false, refreshing: false });
      if (keepDisk) return;
      await chatDbLazy
        .deleteKv(CONTACTS_KV_KEY)
        .catch((error) => console.warn("[contacts] снапшот не удалился:", error));
    },
  };
});
