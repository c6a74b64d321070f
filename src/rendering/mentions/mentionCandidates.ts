/*
 * Works out whom a draft can mention and writes the choice into its text. Members, contacts and
 * directory cards are merged into candidates, the word before the caret becomes a query that
 * narrows them, and the chosen candidate replaces that word. A query holds offsets into the text
 * it was read from, so insertion needs that same text.
 */
import { foldText } from "../../chatdata/db/search/fold";
import type { DirectoryEntry } from "../../chatdata/directory/directoryEntry";
import { resolveMemberName } from "../../chatdata/directory/memberName";
import { isWhitespace } from "../../content/text/characters";
import type { DraftMention } from "./draftMentions";

/** One of the people offered after an "@". */
export interface MentionCandidate {
  userId: string;
  name: string;
  /** Never empty. */
  userName?: string;
}

export interface MentionQuery {
  /** The offset of the "@". */
  start: number;
  /** What stands between the "@" and the caret. */
  query: string;
}

export interface MentionLookup {
  card(userId: string): Pick<DirectoryEntry, "displayName" | "userName" | "isDeleted"> | undefined;
  bookName?(userId: string): string | undefined;
}

export interface MentionSources {
  chatType: string | undefined;
  members: readonly { userId: string; displayName?: string }[] | undefined;
  contacts: readonly { userId: string }[];
  myUserId: string;
  lookup: MentionLookup;
}

/**
 * A member or contact before the directory has been asked; memberName is the name given by the
 * group's list.
 */
interface Person {
  userId: string;
  memberName?: string;
  isContact: boolean;
}

/** A group's members first, then the contacts, each user once. */
export function mentionCandidates(sources: MentionSources): MentionCandidate[] {
  const candidates = new Map<string, MentionCandidate>();
  for (const person of peopleOf(sources)) {
    const { userId } = person;
    // The first entry for a user wins, so a member who is also a contact keeps the name used in
    // the group.
    if (!userId || userId === sources.myUserId || candidates.has(userId)) continue;
    const candidate = candidateOf(person, sources.lookup);
    if (candidate) candidates.set(userId, candidate);
  }
  return [...candidates.values()];
}

function peopleOf({ chatType, members = [], contacts }: MentionSources): Person[] {
  const known = contacts.map(({ userId }) => ({ userId, isContact: true }));
  // Chats that are neither groups nor direct offer nobody.
  if (chatType !== "group") return chatType === "direct" ? known : [];
  return [
    ...members.map(({ userId, displayName }) => ({ userId, memberName: displayName, isContact: false })),
    ...known,
  ];
}

function candidateOf(
  { userId, memberName, isContact }: Person,
  lookup: MentionLookup,
): MentionCandidate | undefined {
  const card = lookup.card(userId);
  if (card?.isDeleted) return undefined;
  const bookName = lookup.bookName?.(userId);
  const userName = card?.userName;
  // A contact without a display name goes by the user name. A member in the same position is left
  // to resolveMemberName.
  const displayName = card?.displayName || (isContact ? userName : undefined);
  // With no name from any source there would be nothing to recognise the person by.
  if (!bookName && !memberName && !displayName && !userName) return undefined;
  const name = resolveMemberName({ bookName, memberName, card: { displayName } });
  return userName ? { userId, name, userName } : { userId, name };
}

/** The "@word" that the caret stands at the end of, or null. */
export function activeMentionQuery(text: string, caret: number): MentionQuery | null {
  // Without the lower bound, a negative caret would make slice count from the end of the text.
  const before = text.slice(0, Math.max(0, caret));
  const start = before.lastIndexOf("@");
  // The "@" must open the text or follow whitespace, so an address such as "a@b" starts no query.
  if (start < 0 || (start > 0 && !isWhitespace(before[start - 1]))) return null;
  const query = before.slice(start + 1);
  return /\s/.test(query) ? null : { start, query };
}

export function filterMentionCandidates(
  candidates: readonly MentionCandidate[],
  query: string,
): readonly MentionCandidate[] {
  const prefix = foldText(query);
  if (!prefix) return candidates;
  // The query may begin any word of the name or the user name, but not match in the middle of one.
  return candidates.filter(({ name, userName = "" }) =>
    [...name.split(/\s+/), userName].some((word) => foldText(word).startsWith(prefix)),
  );
}

/** The label for the draft: nothing in it can end the markup that it will be put into. */
export function mentionBodyText({ name, userName }: MentionCandidate): string {
  return userName || name.replace(/[[\]()\s]+/g, " ").trim() || "user";
}

export function insertMention(
  text: string,
  { start, query }: MentionQuery,
  candidate: MentionCandidate,
): { text: string; caret: number; mention: DraftMention } {
  const label = mentionBodyText(candidate);
  const upToCaret = `${text.slice(0, start)}@${label} `;
  return {
    text: upToCaret + text.slice(start + 1 + query.length),
    caret: upToCaret.length,
    mention: { userId: candidate.userId, label },
  };
}
