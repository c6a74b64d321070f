import { useMemo } from "react";
import {
  type Directory,
  type DirectoryEntry,
  selectDirectoryEntry,
} from "../../chatdata/directory/directoryEntry";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { currentContactNames, useContactNames } from "./contactNames";
import type { ContactNames } from "./displayNames";

/** What the directory and the phone book know of a user. Any text will do as an id, also one from a message. */
export type PersonLookup = (userId: string | undefined) => { card?: DirectoryEntry; bookName?: string };

function lookupIn(directory: Directory, bookNames: ContactNames): PersonLookup {
  return (userId = "") => ({
    card: selectDirectoryEntry(directory, userId),
    bookName: Object.hasOwn(bookNames, userId) ? bookNames[userId] : undefined,
  });
}

/** For code without a screen. */
export const lookUpPerson: PersonLookup = (userId) =>
  lookupIn(useUserDirectoryStore.getState().byId, currentContactNames())(userId);

/** The same function until somebody's card or name changes. */
export function usePersonLookup(): PersonLookup {
  const directory = useUserDirectoryStore((state) => state.byId);
  const bookNames = useContactNames();
  return useMemo(() => lookupIn(directory, bookNames), [directory, bookNames]);
}
