import type { ThemeColors } from "../../foundation/theme";

export const PEER_COLOR_COUNT = 8;

/** Small enough for 31 times it to be exact in a double, so every device gives a user the same colour. */
const HASH_MODULUS = 1_000_000_007;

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
  let hash = 0;
  for (let unit = 0; unit < userId.length; unit++)
    hash = (hash * 31 + userId.charCodeAt(unit)) % HASH_MODULUS;
  return hash % PEER_COLOR_COUNT;
}

export function peerColor(colors: ThemeColors, userId: string): string {
  return colors.peerNames[peerColorIndex(userId)] ?? colors.brand;
}
