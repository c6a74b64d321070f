/*
 * Chooses how one shared message is drawn, and ties the handlers that serve a whole list to this
 * one entry.
 */
import { SharedFileRow, SharedLinkRow } from "./entryRows";
import { SharedMediaTile } from "./SharedMediaTile";
import type { SharedMediaCategory, SharedMediaEntry } from "./sharedMediaLoading";

export interface EntryActions {
  open(category: SharedMediaCategory, entry: SharedMediaEntry): void;
  longPress(category: SharedMediaCategory, entry: SharedMediaEntry): void;
}

interface SharedEntryProps extends EntryActions {
  category: SharedMediaCategory;
  entry: SharedMediaEntry;
  tileSize: number;
}

/** An entry in the form that its category gives it: a tile, a file row or a link row. */
export function SharedEntry({ category, entry, tileSize, open, longPress }: SharedEntryProps) {
  // The tile and the rows call their handlers without arguments, so the category and the entry are
  // bound here.
  const props = {
    message: entry.message,
    onPress: () => open(category, entry),
    onLongPress: () => longPress(category, entry),
  };
  if (category === "media") return <SharedMediaTile {...props} size={tileSize} />;
  // Whatever is neither media nor files ends as a link row, so a further category needs its own
  // branch before this one.
  return category === "files" ? (
    <SharedFileRow {...props} />
  ) : (
    <SharedLinkRow {...props} links={entry.links} />
  );
}
