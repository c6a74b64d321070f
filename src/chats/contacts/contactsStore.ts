import { trackActivity } from "../../chatdata/connection/connectionStore";
import { databaseItem } from "../../chatdata/db/databaseItem";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { bestEffort } from "../../foundation/async/bestEffort";
import { quietly } from "../../foundation/async/quietly";
import { isRecord } from "../../foundation/json";
import { withdrawNotifications } from "../../notifications/withdraw";
import { createAccountStore } from "../../session/account/accountStore";
import { keepForAccount } from "../../session/account/keepForAccount";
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
  /** Never fails. */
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
}

function isSnapshot(value: unknown): value is ContactsSnapshot {
  return isRecord(value) && [value.contacts, value.incoming, value.outgoing].every(Array.isArray);
}

function parseSnapshot(stored: unknown): ContactsSnapshot | undefined {
  if (!isSnapshot(stored)) return undefined;
  return { contacts: stored.contacts, incoming: stored.incoming, outgoing: stored.outgoing };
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

/**
 * A request that is no longer open needs no notification, whatever became of it. Only what was open before counts, since
 * a new request can be told of before a read brings it.
 */
function withdrawAnswered(before: readonly ContactEntry[], open: readonly ContactEntry[]): void {
  const openIds = new Set(open.map(({ userId }) => userId));
  const answered = new Set(before.map(({ userId }) => userId).filter((userId) => !openIds.has(userId)));
  if (answered.size === 0) return;
  const withdrawn = withdrawNotifications(
    ({ type, peerId = "" }) => type === "contact_invite" && answered.has(peerId),
  );
  bestEffort(withdrawn, "[contacts] не удалось снять уведомление о заявке:");
}

export const useContactsStore = createAccountStore<ContactsState>((set, get) => {
  const kept = keepForAccount(databaseItem(CONTACTS_KV_KEY), parseSnapshot, (snapshot) => {
    if (snapshot) set({ ...snapshot, everLoaded: true });
  });

  async function readFromServer(stay: Stay) {
    set({ refreshing: true });
    try {
      const { snapshot, users } = await fetchLists();
      // The cards are stored before the lists, so that no row is drawn without its name.
      useUserDirectoryStore.getState().rememberUsers(users);
      withdrawAnswered(get().incoming, snapshot.incoming);
      set({ hydrated: true, refreshing: false });
      void kept().change(() => snapshot);
    } catch (error) {
      if (!stay.isOver) set({ refreshing: false });
      throw error;
    }
  }

  return {
    contacts: [],
    incoming: [],
    outgoing: [],
    hydrated: false,
    everLoaded: false,
    refreshing: false,
    blockedRevision: 0,

    async hydrate() {
      const stay = currentStay();
      await quietly(kept().read());
      if (!stay.isOver) set({ hydrated: true });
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
  };
});
