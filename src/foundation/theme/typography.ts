/*
 * Holds the shared sizes, weights and spacings of text, and picks the monospaced font by platform.
 * `fontSize` and `lineHeight` have the same keys and are meant to be taken in pairs, as
 * `HERO_TITLE` does: `lg` is 20 points on a line of 26.
 */
import { os } from "../../platform/device";
import { SYSTEM_MONOSPACE } from "../../platform/systemFonts";
import type { ByScreen } from "./screenClass";

export const fontSize = { xs: 12, sm: 14, md: 16, lg: 20, xl: 28 } as const;
export const lineHeight = { xs: 16, sm: 20, md: 22, lg: 26, xl: 34 } as const;
export const fontWeight = { regular: "400", medium: "500", semibold: "600", bold: "700" } as const;
export const letterSpacing = { tight: -0.4, normal: 0, caps: 0.6 } as const;

export const MONOSPACE = os === "ios" ? "Menlo" : SYSTEM_MONOSPACE;

/** The title of sign-in, sign-up, welcome and their like. */
export const HERO_TITLE: ByScreen<{ fontSize: number; lineHeight: number }> = {
  compact: { fontSize: fontSize.lg, lineHeight: lineHeight.lg },
  regular: { fontSize: fontSize.xl, lineHeight: lineHeight.xl },
};
