/*
 * Turns contacts and phone book entries into one flat list of rows, and that list into the
 * sections which match a search. `buildPickRows` does the work that depends only on the sources,
 * so `pickSections` can run at every keystroke on rows that are ready to compare.
 */
import { foldText } from "../../chatdata/db/search/fold";
import { matchesCard, type PersonCard } from "../../chats/contacts/personCards";
import type { PhoneBookPerson } from "../../chats/phoneBook/names";
import type { ContactEntry } from "../../wire/contacts";

export type ContactPickRow =
  | { kind: "zuna"; key: string; card: PersonCard; phone?: string }
  | { kind: "book"; key: string; person: PhoneBookPerson; foldedName: string };

export interface ContactPickSection {
  key: ContactPickRow["kind"];
  data: ContactPickRow[];
}

/** The two sources are not merged, so one person may stand in both. */
export function buildPickRows(
  cards: readonly PersonCard[],
  contacts: readonly ContactEntry[],
  book: readonly PhoneBookPerson[],
): ContactPickRow[] {
  // A card whose user is not among the contacts gets no phone. Should a user occur twice, the
  // later entry wins.
  const phones = new Map(contacts.map(({ userId, phoneNumber }) => [userId, phoneNumber]));
  return [
    ...cards.map(
      (card): ContactPickRow => ({
        kind: "zuna",
        key: `k:${card.userId}`,
        card,
        phone: phones.get(card.userId),
      }),
    ),
    // The names are folded once here, not at every keystroke.
    ...book.map(
      (person, index): ContactPickRow => ({
        kind: "book",
        key: `b:${index}`,
        person,
        foldedName: foldText(person.name),
      }),
    ),
  ];
}

/** A section in which nobody matches is left out. */
export function pickSections(rows: readonly ContactPickRow[], searchText: string): ContactPickSection[] {
  // Folded the same way as the names, or they would not meet. An empty query leaves every phone
  // book row in, since each string includes the empty one.
  const query = foldText(searchText.trim());
  const found = rows.filter((row) =>
    row.kind === "zuna" ? matchesCard(row.card, query) : row.foldedName.includes(query),
  );
  // This tuple fixes the order of the sections, whatever the order of the rows.
  return (["zuna", "book"] as const)
    .map((key) => ({ key, data: found.filter(({ kind }) => kind === key) }))
    .filter(({ data }) => data.length > 0);
}
