import { avatarSize, lineHeight, spacing, useScaledLineHeight } from "../../../foundation/theme";

/** Where the texts of a row, and the divider under them, begin. */
export const TEXT_INSET = spacing.lg + avatarSize.row + spacing.md;
export const PINNED_BLOCK_GAP = spacing.sm;
export const ROW_PADDING = 10;

/** A name and two lines of preview. Rows of one height let the list place any of them without measuring. */
export function useRowHeight(): number {
  return useScaledLineHeight(lineHeight.md) + 2 * useScaledLineHeight(lineHeight.sm) + 2 * ROW_PADDING;
}

export function rowLayout(index: number, rowHeight: number, pinned: number) {
  return {
    index,
    length: rowHeight + (index === pinned - 1 ? PINNED_BLOCK_GAP : 0),
    offset: index * rowHeight + (pinned > 0 && index >= pinned ? PINNED_BLOCK_GAP : 0),
  };
}
