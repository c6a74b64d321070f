import { perStay } from "../../session/account/stay";
import { selectDirectoryEntry } from "./directoryEntry";
import { useUserDirectoryStore } from "./userDirectoryStore";
import { distinctUserIds, usersApi } from "./usersApi";

// Screens ask at every render, so an id for which the server had no card is not asked for again.
const idsAskedFor = perStay(() => new Set<string>());

/** A mention's id is whatever a peer wrote, and one that the server refuses fails the request for all. */
const PLAUSIBLE_USER_ID = /^[!-~]{1,64}$/;

/** Fetches, in the background, the cards that the directory lacks. */
export function ensureUsers(userIds: readonly (string | null | undefined)[]): void {
  const { byId } = useUserDirectoryStore.getState();
  const asked = idsAskedFor();
  const missing = distinctUserIds(userIds).filter(
    (id) => PLAUSIBLE_USER_ID.test(id) && !selectDirectoryEntry(byId, id) && !asked.has(id),
  );
  if (missing.length === 0) return;
  for (const id of missing) asked.add(id);
  fetchIntoDirectory(missing).catch((error) => console.warn("[userLookup] ensureUsers failed", error));
}

/** Fetches one card anew, in the background. */
export function refreshUser(userId: string): void {
  fetchIntoDirectory([userId]).catch((error) => console.warn("[userLookup] refreshUser failed", error));
}

async function fetchIntoDirectory(userIds: readonly string[]): Promise<void> {
  useUserDirectoryStore.getState().rememberUsers(await usersApi.getUsers(userIds));
}
