import type { ByPalette, ThemeColors } from "../../foundation/theme";

/** What the chips lie on: an own bubble, another's bubble or a neutral card, or the conversation's background. */
export type ChipPlacement = "bubbleMine" | "bubbleTheirs" | "standalone";

export interface ChipLook {
  base?: string;
  /** Translucent, over the base. */
  layer?: string;
  border?: string;
  fg: string;
  /** Text in square brackets instead of a pill. */
  brackets?: true;
}

export function chipLook(colors: ThemeColors, placement: ChipPlacement, mine: boolean): ChipLook {
  switch (placement) {
    case "bubbleMine":
      return { layer: mine ? colors.reactionOnAccentMine : colors.reactionOnAccent, fg: colors.onBubbleMine };
    case "bubbleTheirs":
      return mine
        ? { base: colors.brand, fg: colors.onAccent }
        : { base: colors.brandSoft, fg: colors.brand };
    case "standalone":
      return mine
        ? { base: colors.surface, layer: colors.brandHalf, border: colors.brand, fg: colors.brand }
        : { base: colors.surfaceMuted, border: colors.border, fg: colors.muted };
  }
}

export function consoleChipLook(colors: ThemeColors, _placement: ChipPlacement, mine: boolean): ChipLook {
  return { fg: mine ? colors.brand : colors.muted, brackets: true };
}

export const CHIP_LOOKS: ByPalette<typeof chipLook> = { zuna: chipLook, console: consoleChipLook };
