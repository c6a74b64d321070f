// An archive is the chat history as JSON Lines: a header, one record for each row, and an end record that
// counts them. Backups and transfers to another device carry it, always encrypted. It is a stored format.
//
// Before the end record also stands what still waits: edits and deletions for their message, and ciphertexts for their
// key. These are not counted, so that a build which does not know them passes over them.

export const ARCHIVE_FORMAT_VERSION = 1;

/** The order is that of the archive: a message needs its conversation. */
export const ARCHIVE_TABLES = ["conversations", "messages", "reactions"] as const;

/** This many rows make an exported page, an imported batch, and a step of the progress. */
export const ARCHIVE_BATCH_ROWS = 500;

export const HELD_CHANGE = "heldChange";
export const UNOPENED = "unopened";

export type ArchiveTable = (typeof ARCHIVE_TABLES)[number];
export type ArchiveCounts = Record<ArchiveTable, number>;

export class ArchiveFormatError extends Error {
  override readonly name = "ArchiveFormatError";
  readonly code = "ARCHIVE_FORMAT";
}

export const noRows = (): ArchiveCounts => ({ conversations: 0, messages: 0, reactions: 0 });

export const totalRows = (counts: ArchiveCounts) => counts.conversations + counts.messages + counts.reactions;
