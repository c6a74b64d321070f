import { createRetries } from "../../foundation/async/retries";
import { errorStatusOf } from "../../foundation/errors/errorBody";
import { currentStay } from "../../session/account/stay";
import { selectDirectoryEntry } from "./directoryEntry";
import { useUserDirectoryStore } from "./userDirectoryStore";
import { distinctUserIds, usersApi } from "./usersApi";

// Screens ask at every render, so an id for which the server had no card is remembered and not asked for again;
// a failed request is repeated by itself. An id that did get a card is forgotten here, so that it is fetched anew
// after a sign-out empties the directory.
const asked = new Set<string>();
const retries = createRetries();

/** A mention's id is whatever a peer wrote, and one that the server refuses fails the request for all. */
const PLAUSIBLE_USER_ID = /^[!-~]{1,64}$/;
const REFUSED = 400;

/** Fetches, in the background, the cards that the directory lacks. */
export function ensureUsers(userIds: readonly (string | null | undefined)[]): void {
  const { byId } = useUserDirectoryStore.getState();
  const missing = distinctUserIds(userIds).filter(
    (id) => PLAUSIBLE_USER_ID.test(id) && !selectDirectoryEntry(byId, id) && !asked.has(id),
  );
  if (missing.length === 0) return;
  for (const id of missing) asked.add(id);
  void fetchMissing(missing);
}

async function fetchMissing(userIds: readonly string[]): Promise<void> {
  const stay = currentStay();
  const batch = userIds.join();
  try {
    await fetchIntoDirectory(userIds);
    retries.forget(batch);
  } catch (error) {
    console.warn("[userLookup] ensureUsers failed", error);
    if (errorStatusOf(error) === REFUSED) return;
    retries.later(batch, () => {
      for (const id of userIds) asked.delete(id);
      if (!stay.isOver) ensureUsers(userIds);
    });
  }
}

/** Fetches one card anew, in the background. */
export function refreshUser(userId: string): void {
  fetchIntoDirectory([userId]).catch((error) => console.warn("[userLookup] refreshUser failed", error));
}

async function fetchIntoDirectory(userIds: readonly string[]): Promise<void> {
  const stay = currentStay();
  const cards = await usersApi.getUsers(userIds);
  for (const { id } of cards) asked.delete(id);
  if (!stay.isOver) useUserDirectoryStore.getState().rememberUsers(cards);
}
