import type { DirectoryEntry } from "../../chatdata/directory/directoryEntry";

/** How a mention reads in a message: by the user's name of today, and only failing that as it was written. */
export function mentionLabel(
  entry: Pick<DirectoryEntry, "displayName" | "userName" | "isDeleted"> | undefined,
  writtenLabel: string,
  unnamedText: string,
): string {
  const name = entry?.displayName || entry?.userName;
  if (name) return `@${name}`;
  return entry?.isDeleted ? unnamedText : `@${writtenLabel}`;
}
