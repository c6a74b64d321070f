import type { ConversationMeta } from "../../chatdata/model/conversation";
import { DRAWABLE_STYLES } from "../../wire/constants";

export type StreakStyle = (typeof DRAWABLE_STYLES)[number];
/** All but the ring are drawn as a small picture beside the conversation's name. */
export type GlyphStyle = Exclude<StreakStyle, "ring">;
export type PetStyle = Extract<GlyphStyle, `pet_${string}`>;

export const GLYPH_STYLES = DRAWABLE_STYLES.filter((style) => style !== "ring");

function isDrawable(code: string | null | undefined): code is StreakStyle {
  return DRAWABLE_STYLES.some((style) => style === code);
}

/** A style that a newer server has introduced is shown as the ring. */
export function resolveStyle(code?: string | null): StreakStyle {
  return isDrawable(code) ? code : "ring";
}

export function selectableStyles(offered: readonly string[]): StreakStyle[] {
  return offered.filter(isDrawable);
}

export function isPetStyle(code: string): code is `pet_${string}` {
  return code.startsWith("pet_");
}

/** The sections of the style picker. */
export function groupStyles<Code extends string>(codes: readonly Code[]) {
  return {
    plain: codes.filter((code) => !isPetStyle(code)),
    male: codes.filter((code) => isPetStyle(code) && code.endsWith("_m")),
    female: codes.filter((code) => isPetStyle(code) && code.endsWith("_f")),
  };
}

export function canEditStreakStyle(
  conversation: Pick<ConversationMeta, "type" | "members"> | null | undefined,
  userId: string | null | undefined,
): boolean {
  if (!conversation) return false;
  if (conversation.type !== "group") return true;
  return conversation.members?.some((member) => member.userId === userId && member.role === "admin") ?? false;
}
