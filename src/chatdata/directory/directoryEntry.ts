import { optionalName, withoutAbsent } from "../../content/envelope/members";
import { isRecord } from "../../foundation/json";
import { isMoodRefShape, type MoodRef, sameMoodRef } from "./mood";

/** An entry made by an avatar hint holds nothing but `avatarId`. */
export interface DirectoryEntry {
  avatarId: string | null;
  displayName?: string;
  userName?: string;
  isDeleted?: boolean;
  mood?: MoodRef | null;
}

export type Directory = Record<string, DirectoryEntry>;

/** A user's card may be partial: it holds only the fields that its source knows. */
export interface PublicUserCard extends Partial<DirectoryEntry> {
  id: string;
}

export interface AvatarHint {
  userId: string;
  /** Null says that the user has no avatar; undefined says nothing. */
  avatarId?: string | null;
}

export function selectDirectoryEntry(
  byId: Directory,
  userId: string | null | undefined,
): DirectoryEntry | undefined {
  // Ids also come out of messages, and "constructor" is no user.
  return userId && Object.hasOwn(byId, userId) ? byId[userId] : undefined;
}

/** Undefined when the card changes nothing. */
export function directoryEntryFromUser(
  previous: DirectoryEntry | undefined,
  card: PublicUserCard,
): DirectoryEntry | undefined {
  const keptName = card.isDeleted ? undefined : previous?.displayName;
  const entry = withoutAbsent({
    avatarId: card.avatarId ?? null,
    displayName: optionalName(card.displayName) ?? keptName,
    userName: card.userName,
    isDeleted: card.isDeleted,
    mood: card.mood ?? null,
  });
  return previous && sameEntry(previous, entry) ? undefined : entry;
}

/** Undefined when the hint changes nothing. */
export function directoryEntryFromHint(
  previous: DirectoryEntry | undefined,
  { avatarId }: AvatarHint,
): DirectoryEntry | undefined {
  return avatarId === undefined || avatarId === previous?.avatarId ? undefined : { ...previous, avatarId };
}

function sameEntry(a: DirectoryEntry, b: DirectoryEntry): boolean {
  return (
    a.avatarId === b.avatarId &&
    a.displayName === b.displayName &&
    a.userName === b.userName &&
    a.isDeleted === b.isDeleted &&
    sameMoodRef(a.mood, b.mood)
  );
}

export function isDirectory(value: unknown): value is Directory {
  return isRecord(value) && Object.values(value).every(isEntry);
}

function isEntry(value: unknown): boolean {
  return (
    isRecord(value) &&
    (value.avatarId === null || typeof value.avatarId === "string") &&
    isMoodRefShape(value.mood)
  );
}
