/*
 * Builds the cards that lists of people show from ids, directory entries and phone book names, and
 * filters them by a query.
 */
import { foldText } from "../../chatdata/db/search/fold";
import type { DirectoryEntry } from "../../chatdata/directory/directoryEntry";
import { t } from "../../foundation/i18n/translate";
import type { ContactEntry } from "../../wire/contacts";
import { type ContactNames, knownName } from "./displayNames";

/** A person as lists show them. */
export interface PersonCard {
  userId: string;
  displayName: string;
  userName: string | null;
  avatarId: string | null;
  isDeleted: boolean;
}

/**
 * Gives one card for each entry, in the same order. A person without a directory entry still gets
 * a card, with null for the user name and avatar.
 */
export function buildContactCards(
  entries: readonly Pick<ContactEntry, "userId">[],
  lookup: (userId: string) => DirectoryEntry | undefined,
  names: ContactNames = {},
): PersonCard[] {
  return entries.map(({ userId }) => {
    const card = lookup(userId);
    return {
      userId,
      displayName: knownName({ card, bookName: names[userId] }) ?? t("common.noName"),
      userName: card?.userName || null,
      avatarId: card?.avatarId || null,
      isDeleted: card?.isDeleted ?? false,
    };
  });
}

export function handleOf({ userName }: { userName?: string | null }): string | undefined {
  return userName ? `@${userName}` : undefined;
}

/** The query comes trimmed. */
export function matchesCard(card: PersonCard, query: string): boolean {
  // Query and texts are folded alike, so a match may sit anywhere in the name or the handle.
  const part = foldText(query);
  return [card.displayName, `@${card.userName ?? ""}`].some((text) => foldText(text).includes(part));
}
