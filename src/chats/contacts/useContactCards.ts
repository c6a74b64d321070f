/*
 * Turns stored contact entries into cards for display by joining them with the user directory.
 */
import { useMemo } from "react";
import { selectDirectoryEntry } from "../../chatdata/directory/directoryEntry";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import type { ContactEntry } from "../../wire/contacts";
import { useContactNames } from "./contactNames";
import { useContactsStore } from "./contactsStore";
import type { ContactNames } from "./displayNames";
import { buildContactCards, type PersonCard } from "./personCards";

export function usePersonCards(entries: readonly ContactEntry[], names?: ContactNames): PersonCard[] {
  // Subscribes to the whole directory, so replacing `byId` for any user rebuilds the cards.
  // Callers have to pass stable `entries` and `names`, or the memo is lost on each render.
  const byId = useUserDirectoryStore((state) => state.byId);
  return useMemo(
    () => buildContactCards(entries, (userId) => selectDirectoryEntry(byId, userId), names),
    [entries, byId, names],
  );
}

/** The user's contacts, under their names in the phone book. */
export function useContactCards(): PersonCard[] {
  const contacts = useContactsStore((state) => state.contacts);
  return usePersonCards(contacts, useContactNames());
}
