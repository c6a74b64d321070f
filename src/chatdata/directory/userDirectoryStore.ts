/*
 * Collects what cards and avatar hints tell about users into a directory that is stored for the
 * account. Both kinds of facts go through `learn`, which applies a whole batch as one change, and
 * `keepForAccount` hands the resulting directory back to be set as `byId`. `hydrate` has the
 * stored directory read and then raises its flag, even if the reading failed.
 */
import { quietly } from "../../foundation/async/quietly";
import { createAccountStore } from "../../session/account/accountStore";
import { accountItem, keepForAccount } from "../../session/account/keepForAccount";
import { currentStay } from "../../session/account/stay";
import {
  type AvatarHint,
  type Directory,
  type DirectoryEntry,
  directoryEntryFromHint,
  directoryEntryFromUser,
  isDirectory,
  type PublicUserCard,
} from "./directoryEntry";

/** The account's cache of other users' names, avatars and moods. */
export interface UserDirectoryState {
  byId: Directory;
  /** The stored directory has been looked for, whatever was found. */
  hydrated: boolean;
  /**
   * Null records that the user has no avatar, while undefined changes nothing.
   */
  remember(userId: string, avatarId: string | null | undefined): void;
  rememberMany(hints: readonly AvatarHint[]): void;
  rememberUsers(cards: readonly (PublicUserCard | null | undefined)[]): void;
  /** The app calls it at start, and again once somebody has signed in. */
  hydrate(): Promise<void>;
}

export const useUserDirectoryStore = createAccountStore<UserDirectoryState>((set, get) => {
  const directory = keepForAccount(
    accountItem("userDirectory"),
    (stored): Directory => (isDirectory(stored) ? stored : {}),
    (byId) => set({ byId }),
  );

  function learn<Fact>(
    facts: readonly (readonly [userId: string, fact: Fact])[],
    entryFrom: (previous: DirectoryEntry | undefined, fact: Fact) => DirectoryEntry | undefined,
  ) {
    // Nobody waits for this change, so a caller cannot tell when it has been stored.
    void directory().change((byId) => {
      const changed = new Map<string, DirectoryEntry>();
      for (const [userId, fact] of facts) {
        // An entry changed earlier in the batch takes precedence over the one in `byId`, so
        // several facts about one user add up. An empty id is skipped.
        const entry = userId && entryFrom(changed.get(userId) ?? byId[userId], fact);
        if (entry) changed.set(userId, entry);
      }
      // Returning the same object tells that nothing has changed, so a copy is made only for real
      // news.
      return changed.size > 0 ? { ...byId, ...Object.fromEntries(changed) } : byId;
    });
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
      // The stay is taken before the wait, because it may end while the directory is being read,
      // and the flag must not be set after that.
      const stay = currentStay();
      await quietly(directory().read());
      if (!stay.isOver) set({ hydrated: true });
    },
  };
});
