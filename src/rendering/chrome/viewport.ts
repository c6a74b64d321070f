import { createContext } from "react";
import type { Animated } from "../../foundation/trackedToolkit";

/** How the list is scrolled, in values that change without drawing its rows again. */
export interface ThreadViewport {
  scrollY: Animated.Value;
  scrollYNow: { current: number };
  viewportH: number;
  /** 1 while the reader scrolls, and for a moment after. */
  idleFade: Animated.Value;
  /** Where `idleFade` is heading. */
  idleNow: { current: 0 | 1 };
}

/** A row's top and height within the list's content. */
export interface CellFrame {
  y: number;
  h: number;
}

export const ThreadViewportContext = createContext<ThreadViewport | null>(null);
export const CellFrameContext = createContext<CellFrame | null>(null);

/** Distances from the middle of the list, in list heights: fully shown up to the one, gone from the other. */
export const CENTER_FADE = { shown: 0.1, gone: 0.3 } as const;

/** `centeredAt` is the scroll offset at which the row stands in the middle. */
export function centerFade(scrollY: number, centeredAt: number, viewportH: number): number {
  const { shown, gone } = CENTER_FADE;
  const distance = Math.abs(scrollY - centeredAt) / viewportH;
  return Math.min(1, Math.max(0, (gone - distance) / (gone - shown)));
}
