import { createContext } from "react";

/** How the list is scrolled. It changes with every frame, so it is read and listened to, never passed down. */
export interface ThreadViewport {
  scrollY: number;
  viewportH: number;
  /** From 0 to 1, which it is while the reader scrolls and for a moment after. */
  idleFade: number;
  /** Where `idleFade` is heading. */
  idleNow: 0 | 1;
  subscribe(onChange: () => void): () => void;
}

/** A row's top and height within the list's content. */
export interface CellFrame {
  y: number;
  h: number;
}

export const ThreadViewportContext = createContext<Readonly<ThreadViewport> | null>(null);
/** Answers null until the row has been laid out. */
export const CellFrameContext = createContext<() => CellFrame | null>(() => null);

// Distances from the middle of the list, in list heights.
const FULLY_SHOWN_WITHIN = 0.1;
const GONE_BEYOND = 0.3;

/** `centeredAt` is the scroll offset at which the row stands in the middle. */
export function centerFade(scrollY: number, centeredAt: number, viewportH: number): number {
  const distance = Math.abs(scrollY - centeredAt) / viewportH;
  return Math.min(1, Math.max(0, (GONE_BEYOND - distance) / (GONE_BEYOND - FULLY_SHOWN_WITHIN)));
}
