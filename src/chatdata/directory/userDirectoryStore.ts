import { parseJson } from "../../foundation/json";
import { create } from "../../platform/store";
import { getAccountItem, removeAccountItem, setAccountItem } from "../../session/account/accountScope";
import { currentStay, type Stay } from "../../session/account/stay";
import {
  type AvatarHint,
  type Directory,
  type DirectoryEntry,
  directoryEntryFromHint,
  directoryEntryFromUser,
  isDirectory,
  mergeDirectories,
  type PublicUserCard,
} from "./directoryEntry";

const STORAGE_KEY = "userDirectory";

/** The account's cache of other users' names, avatars and moods. */
export interface UserDirectoryState {
  byId: Directory;
  hydrated: boolean;
  remember(userId: string, avatarId: string | null | undefined): void;
  rememberMany(hints: readonly AvatarHint[]): void;
  rememberUsers(cards: readonly (PublicUserCard | null | undefined)[]): void;
  /** Reads anew at every call: the app calls it at start, and again once somebody has signed in. */
  hydrate(): Promise<void>;
  clear(options?: { keepDisk?: boolean }): Promise<void>;
}

export const useUserDirectoryStore = create<UserDirectoryState>()((set, get) => {
  // Writes wait for the stay's hydration; an earlier one would replace the stored directory with the few users met
  // so far.
  let writeHeld = false;
  let hydratedIn: Stay | undefined;

  function persist() {
    writeHeld = hydratedIn !== currentStay();
    if (writeHeld) return;
    setAccountItem(STORAGE_KEY, JSON.stringify(get().byId)).catch((error) =>
      console.warn("[userDirectory] справочник не сохранился:", error),
    );
  }

  function learn<Fact>(
    facts: readonly (readonly [userId: string, fact: Fact])[],
    entryFrom: (previous: DirectoryEntry | undefined, fact: Fact) => DirectoryEntry | undefined,
  ) {
    const { byId } = get();
    const changed = new Map<string, DirectoryEntry>();
    for (const [userId, fact] of facts) {
      const entry = userId && entryFrom(changed.get(userId) ?? byId[userId], fact);
      if (entry) changed.set(userId, entry);
    }
    if (changed.size === 0) return;
    set({ byId: { ...byId, ...Object.fromEntries(changed) } });
    persist();
  }

  return {
    byId: {},
    hydrated: false,

    remember: (userId, avatarId) => get().rememberMany([{ userId, avatarId }]),

    rememberMany(hints) {
      const byUser = hints.map((hint) => [hint.userId, hint] as const);
      learn(byUser, directoryEntryFromHint);
    },

    rememberUsers(cards) {
      const byUser = cards.flatMap((card) => (card ? [[card.id, card] as const] : []));
      learn(byUser, directoryEntryFromUser);
    },

    async hydrate() {
      const stay = currentStay();
      const text = await getAccountItem(STORAGE_KEY).catch((error) =>
        console.warn("[userDirectory] справочник не прочитался:", error),
      );
      if (stay.isOver) return;
      if (text !== undefined) hydratedIn = stay;
      const stored = parseJson(text ?? null);
      set({ byId: mergeDirectories(isDirectory(stored) ? stored : {}, get().byId), hydrated: true });
      if (writeHeld) persist();
    },

    async clear({ keepDisk = false } = {}) {
      writeHeld = false;
      hydratedIn = undefined;
      set({ byId: {}, hydrated: !keepDisk });
      if (!keepDisk) await removeAccountItem(STORAGE_KEY);
    },
  };
});
