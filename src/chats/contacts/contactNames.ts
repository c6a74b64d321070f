/*
 * Joins the contacts store with the phone book store to give the names that the user's own phone
 * book has for contacts, once for plain code and once as a hook.
 */
import { useMemo } from "react";
import { usePhoneBookStore } from "../phoneBook/phoneBookStore";
import { useContactsStore } from "./contactsStore";
import { type ContactNames, indexContactNames } from "./displayNames";

/**
 * Builds a new object at each call.
 */
export function currentContactNames(): ContactNames {
  return indexContactNames(useContactsStore.getState().contacts, usePhoneBookStore.getState().bookByPhone);
}

/** The same object until the contacts or the phone book change. */
export function useContactNames(): ContactNames {
  const contacts = useContactsStore((state) => state.contacts);
  const bookByPhone = usePhoneBookStore((state) => state.bookByPhone);
  return useMemo(() => indexContactNames(contacts, bookByPhone), [contacts, bookByPhone]);
}
