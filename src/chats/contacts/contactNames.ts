import { useMemo, useSyncExternalStore } from "react";
import { chatsPorts } from "../ports";
import { useContactsStore } from "./contactsStore";
import { type ContactNames, indexContactNames } from "./displayNames";

export function currentContactNames(): ContactNames {
  return indexContactNames(useContactsStore.getState().contacts, chatsPorts.phoneBook.bookByPhone());
}

/** The same object until the contacts or the phone book change. */
export function useContactNames(): ContactNames {
  const contacts = useContactsStore((state) => state.contacts);
  const bookByPhone = useSyncExternalStore(chatsPorts.phoneBook.subscribe, chatsPorts.phoneBook.bookByPhone);
  return useMemo(() => indexContactNames(contacts, bookByPhone), [contacts, bookByPhone]);
}
