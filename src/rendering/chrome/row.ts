import type { ReactNode } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import type { StatusGlyph } from "../../chatdata/thread/statusGlyph";
import { spacing } from "../../foundation/theme";

export const BUBBLE_AVATAR = 32;
export const BUBBLE_GUTTER = BUBBLE_AVATAR + spacing.sm;
export const BUBBLE_JOINT_RADIUS = 4;
export const BUBBLE_TAIL_RADIUS = 2;
/** Between the messages of one run. */
export const RUN_GAP = 2;

export interface Person {
  id: string;
  name: string;
}

/** A run is what one sender wrote in a row on one day. */
export interface RunPlace {
  mine: boolean;
  firstOfRun: boolean;
  lastOfRun: boolean;
}

/** What the row of either look is given. */
export interface RowProps extends RunPlace {
  /** Of an album, the newest. */
  message: ChatMessage;
  /** Only for other people's messages in groups. */
  sender?: Person;
  author?: Person;
  self?: Person;
  authorName?: string;
  inGroup?: boolean;
  statusGlyph?: StatusGlyph;
  onMentionPress?(userId: string): void;
  onLongPress?(): void;
  bubble: ReactNode;
  /** The tray of a failed message hangs under the bubble. */
  failed?: boolean;
}

export function bubbleAvatarOwner(row: Pick<RowProps, "mine" | "author" | "self">): Person | undefined {
  return row.mine ? row.self : row.author;
}

export function gapAbove(firstOfRun: boolean): number {
  return firstOfRun ? spacing.sm : RUN_GAP;
}

/** Tight corners on the avatar's side join the bubbles of a run, and the last one points at the avatar. */
export function bubbleCorners({ mine, firstOfRun, lastOfRun }: RunPlace, radius: number) {
  const top = firstOfRun ? radius : BUBBLE_JOINT_RADIUS;
  const bottom = lastOfRun ? BUBBLE_TAIL_RADIUS : BUBBLE_JOINT_RADIUS;
  return {
    borderTopLeftRadius: mine ? radius : top,
    borderBottomLeftRadius: mine ? radius : bottom,
    borderTopRightRadius: mine ? top : radius,
    borderBottomRightRadius: mine ? bottom : radius,
  };
}
