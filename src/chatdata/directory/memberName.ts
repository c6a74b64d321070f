import { t } from "../../foundation/i18n/translate";
import type { DirectoryEntry } from "./directoryEntry";

export interface NameSources {
  card?: Pick<DirectoryEntry, "displayName" | "isDeleted">;
  /** The name in the phone's address book. */
  bookName?: string;
  /** The name in the group's list of members. */
  memberName?: string;
  fallbackName?: string;
}

export function resolveMemberName({ card, bookName, memberName, fallbackName }: NameSources): string {
  if (card?.isDeleted) return t("userCard.deleted");
  return bookName || memberName || card?.displayName || fallbackName || t("chats.unknownMember");
}
