import { chunks } from "../../foundation/lists";
import type { EmojiGroup, EmojiItem } from "./emojiCatalogue";

const PHONE_COLUMNS = 8;
/** A window that would give larger cells than this gets more columns instead. */
const ROOMY_CELL_SIZE = 52;
export const SECTION_TITLE_HEIGHT = 32;

/** A section's title, or a row of its emoji. Each knows its place, so a tab can jump to rows not drawn yet. */
export interface EmojiLine {
  key: string;
  sectionId: string;
  /** Absent in a title. */
  items?: EmojiItem[];
  offset: number;
  length: number;
}

export interface EmojiGrid {
  columns: number;
  cellSize: number;
}

export function emojiGrid(width: number): EmojiGrid {
  const columns = Math.max(PHONE_COLUMNS, Math.floor(width / ROOMY_CELL_SIZE));
  return { columns, cellSize: Math.floor(width / columns) };
}

export function emojiLines(sections: readonly EmojiGroup[], { columns, cellSize }: EmojiGrid): EmojiLine[] {
  const lines: EmojiLine[] = [];
  let offset = 0;
  function add(line: Omit<EmojiLine, "offset">): void {
    lines.push({ ...line, offset });
    offset += line.length;
  }

  for (const { id: sectionId, items } of sections) {
    add({ key: sectionId, sectionId, length: SECTION_TITLE_HEIGHT });
    for (const [index, row] of chunks(items, columns).entries()) {
      add({ key: `${sectionId}:${index}:${row[0]?.emoji}`, sectionId, items: row, length: cellSize });
    }
  }
  return lines;
}

/** The section of the line at the list's top edge. Scroll positions are rounded, hence the slack of one. */
export function sectionAt(lines: readonly EmojiLine[], scrollOffset: number): string | undefined {
  return lines.findLast(({ offset }) => offset <= scrollOffset + 1)?.sectionId;
}
