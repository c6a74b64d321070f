import { useState } from "react";
import { useHiddenTabBar } from "../../../uikit/frames/useHiddenTabBar";

/** A list that merely twitches under a finger does not count as scrolled. */
const SCROLLED_OFFSET = 8;

export type ContactsSearch = ReturnType<typeof useContactsSearch>;

/** The search bar comes when the list is scrolled, stays while it is in use, and takes the tab bar's place. */
export function useContactsSearch(hasCards: boolean) {
  const [query, setQuery] = useState("");
  const [scrolled, setScrolled] = useState(false);
  const [focused, setFocused] = useState(false);
  const searching = hasCards && (scrolled || focused || query !== "");

  // With no cards left, the list and the field unmount without a last scroll or blur event, so both flags are
  // reset here.
  if (!hasCards && (scrolled || focused)) {
    setScrolled(false);
    setFocused(false);
  }

  useHiddenTabBar("contactsSearch", searching);

  return {
    searching,
    filter: query.trim(),
    field: {
      value: query,
      onChangeText: setQuery,
      onFocus: () => setFocused(true),
      onBlur: () => setFocused(false),
    },
    noteOffset: (y: number) => setScrolled(y > SCROLLED_OFFSET),
  };
}
