/*
 * Keeps the last fetched status of each user together with the time of the fetch. A refresh merges
 * the answer into the entries, and a failed one is only logged and leaves them as they were. No
 * entry expires here, so `isOnline` answers from the last known status, however old.
 */
import { now } from "../../platform/clock";
import { createAccountStore } from "../../session/account/accountStore";
import type { UserStatus } from "../../wire/users";
import { presenceApi } from "./presenceApi";
import { distinctUserIds } from "./usersApi";

export type PresenceStatus = UserStatus;

export interface PresenceEntry {
  status: PresenceStatus;
  /** Whoever shows the status decides from this when to fetch it again. */
  fetchedAt: number;
}

export interface PresenceState {
  statuses: Record<string, PresenceEntry>;
  /** Never fails. Users that the answer leaves out keep their entries. */
  refresh(userIds: readonly string[]): Promise<void>;
  isOnline(userId: string): boolean;
}

export const usePresenceStore = createAccountStore<PresenceState>((set, get) => ({
  statuses: {},

  async refresh(userIds) {
    const wanted = distinctUserIds(userIds);
    if (wanted.length === 0) return;
    try {
      const { data } = await presenceApi.getStatuses(wanted);
      const fetchedAt = now();
      // The entries are copied only after the answer has come, so what another refresh stored
      // meanwhile is kept.
      const statuses = { ...get().statuses };
      for (const { userId, status } of data.statuses) statuses[userId] = { status, fetchedAt };
      set({ statuses });
    } catch (error) {
      console.warn("[presence] статусы не прочитались:", error);
    }
  },

  // This is also false for a user whose status has not been fetched.
  isOnline: (userId) => get().statuses[userId]?.status.type === "userStatusOnline",
}));
