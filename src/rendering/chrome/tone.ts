/*
 * Picks the colours of a bubble by whose message it is, and a steady colour for a person's name by
 * hashing the user id.
 */
import { stableHash } from "../../foundation/stableHash";
import type { ThemeColors } from "../../foundation/theme";

/**
 * This is the divisor of the hash, so another count moves people to other colours.
 */
export const PEER_COLOR_COUNT = 8;

export interface BubbleTone {
  bg: string;
  border: string;
  text: string;
  muted: string;
  accent: string;
}

export function bubbleTone(colors: ThemeColors, mine: boolean): BubbleTone {
  return mine
    ? {
        bg: colors.bubbleMine,
        border: colors.bubbleMineBorder,
        text: colors.onBubbleMine,
        muted: colors.onBubbleMineMuted,
        accent: colors.bubbleMineAccent,
      }
    : {
        bg: colors.surface,
        border: colors.border,
        text: colors.ink,
        muted: colors.muted,
        accent: colors.brand,
      };
}

export function peerColorIndex(userId: string): number {
  return stableHash(userId) % PEER_COLOR_COUNT;
}

export function peerColor(colors: ThemeColors, userId: string): string {
  // A palette with fewer names than PEER_COLOR_COUNT gives the brand colour for the indexes it
  // lacks.
  return colors.peerNames[peerColorIndex(userId)] ?? colors.brand;
}
