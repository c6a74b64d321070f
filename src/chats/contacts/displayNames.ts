import { type NameSources, resolveMemberName } from "../../chatdata/directory/memberName";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { t } from "../../foundation/i18n/translate";
import type { ContactEntry } from "../../wire/contacts";
import type { BookByPhone } from "../phoneBook/phoneBookStore";

/** The phone book's names for the user's contacts, by user id. */
export type ContactNames = Readonly<Record<string, string>>;

type PersonSources = Pick<NameSources, "card" | "bookName">;

export interface AuthorSources extends NameSources {
  isMe: boolean;
  isGroup: boolean;
  chatTitle?: string;
}

/** Undefined when nothing names the person. A deleted account is called that, whatever names it had. */
export function knownName({ card, bookName }: PersonSources): string | undefined {
  return card?.isDeleted ? t("userCard.deleted") : bookName || card?.displayName || undefined;
}

export function resolveChatTitle(
  conversation: Pick<ConversationMeta, "type" | "title">,
  peer: PersonSources = {},
): string {
  if (conversation.type === "group") return conversation.title || t("chats.group");
  return knownName(peer) ?? t("common.noName");
}

export function resolveAuthorName({ isMe, isGroup, chatTitle, ...author }: AuthorSources): string {
  if (isMe) return t("chats.you");
  return (!isGroup && chatTitle) || resolveMemberName(author);
}

export function resolveHistoryName(
  entry: { peerDisplayName?: string },
  card: NameSources["card"],
  bookName?: string,
): string {
  return knownName({ card, bookName }) || entry.peerDisplayName || t("common.noName");
}

export function stripPhone(text: string): string {
  return text.replace(/\D/g, "");
}

/** Digits are compared as they stand: the national form of a number does not match the international one. */
export function indexContactNames(contacts: readonly ContactEntry[], bookByPhone: BookByPhone): ContactNames {
  const names: Record<string, string> = {};
  for (const { userId, phoneNumber } of contacts) {
    const name = phoneNumber && bookByPhone[stripPhone(phoneNumber)];
    if (name) names[userId] = name;
  }
  return names;
}
