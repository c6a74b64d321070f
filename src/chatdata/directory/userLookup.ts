import { bestEffort } from "../../foundation/async/bestEffort";
import { createRetries } from "../../foundation/async/retries";
import { isRefusal } from "../../foundation/errors/errorBody";
import { currentStay, perStay } from "../../session/account/stay";
import { selectDirectoryEntry } from "./directoryEntry";
import { useUserDirectoryStore } from "./userDirectoryStore";
import { distinctUserIds, usersApi } from "./usersApi";

// Screens ask at every render, so an id for which the server had no card is remembered and not asked for again;
// a failed request is repeated by itself.
const lookupsOfStay = perStay(() => ({ asked: new Set<string>(), retries: createRetries() }));

/** A mention's id is whatever a peer wrote, and one that the server refuses fails the request for all. */
const PLAUSIBLE_USER_ID = /^[!-~]{1,64}$/;

/** Fetches, in the background, the cards that the directory lacks. */
export function ensureUsers(userIds: readonly (string | null | undefined)[]): void {
  const { byId } = useUserDirectoryStore.getState();
  const { asked } = lookupsOfStay();
  const missing = distinctUserIds(userIds).filter(
    (id) => PLAUSIBLE_USER_ID.test(id) && !selectDirectoryEntry(byId, id) && !asked.has(id),
  );
  if (missing.length === 0) return;
  for (const id of missing) asked.add(id);
  void fetchMissing(missing);
}

async function fetchMissing(userIds: readonly string[]): Promise<void> {
  const stay = currentStay();
  const { asked, retries } = lookupsOfStay();
  const batch = userIds.join();
  try {
    await fetchIntoDirectory(userIds);
    retries.forget(batch);
  } catch (error) {
    console.warn("[userLookup] ensureUsers failed", error);
    if (isRefusal(error)) return;
    retries.later(batch, () => {
      if (stay.isOver) return;
      for (const id of userIds) asked.delete(id);
      ensureUsers(userIds);
    });
  }
}

/** Fetches one card anew, in the background. */
export function refreshUser(userId: string): void {
  bestEffort(fetchIntoDirectory([userId]), "[userLookup] refreshUser failed");
}

async function fetchIntoDirectory(userIds: readonly string[]): Promise<void> {
  useUserDirectoryStore.getState().rememberUsers(await usersApi.getUsers(userIds));
}
