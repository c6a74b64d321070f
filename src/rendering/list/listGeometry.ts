// The model's rows run newest first, as in an inverted list. The list itself is not inverted: it holds
// them oldest first and keeps to its end, which leaves selection, the wheel and screen readers upright.
import type { LegendListRef, LegendListState } from "@legendapp/list/react-native";
import type { RefObject } from "react";
import { spacing } from "../../foundation/theme";
import type { CellFrame } from "../chrome/viewport";

export type ListRef = RefObject<LegendListRef | null>;

/** Above the first row and, in the look with bubbles, below the last. */
export const CONTENT_INSET = spacing.md;

const VISIBLE_SHARE = 0.5;

/** Half of the row is on screen or, since a long text may never get that far, it fills half the screen. */
export function isOnScreen({ y, h }: CellFrame, scrollY: number, viewportH: number): boolean {
  const shown = Math.min(y + h, scrollY + viewportH) - Math.max(y, scrollY);
  return shown > 0 && shown >= VISIBLE_SHARE * Math.min(h, viewportH);
}

/** Null until the row has been measured. */
export function rowFrame(list: LegendListState, key: string): CellFrame | null {
  const top = list.positionByKey(key);
  const h = list.sizes.get(key);
  return top === undefined || h === undefined ? null : { y: CONTENT_INSET + top, h };
}

export function isRowOnScreen(list: LegendListState, key: string): boolean {
  const frame = rowFrame(list, key);
  return frame !== null && isOnScreen(frame, list.scroll, list.scrollLength);
}
