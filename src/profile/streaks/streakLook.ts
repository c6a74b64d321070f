import type { ConversationMeta } from "../../chatdata/model/conversation";
import { useStreaksEnabled } from "../../session/config/appConfigStore";
import type { StreakKind, StreakView } from "../../uikit/streaks/streakView";
import { resolveStyle } from "../../uikit/streaks/styles";
import { streakPhase } from "../../wire/streakTime";
import { plainView } from "./streakState";
import { useStreakClock } from "./useStreakClock";
import { useStreakConfig } from "./useStreakConfig";

/** A streak shows as a ring around the avatar, or as a glyph after the name. */
interface RowLook {
  ring: boolean;
  glyph: boolean;
  celebrate: boolean;
}

export interface StreakLook extends RowLook {
  view: StreakView;
}

export function streakRowLook(
  { kind }: StreakView,
  style: string | undefined,
  { enabled, hidden }: { enabled: boolean; hidden: boolean },
): RowLook {
  if (!enabled || hidden || kind === "none") return { ring: false, glyph: false, celebrate: false };
  const ring = resolveStyle(style) === "ring";
  return { ring, glyph: !ring, celebrate: kind === "alive" };
}

/**
 * The kind is all of a look that changes with the time, so a row that gets it from its list is redrawn only when
 * it would look different. The result is undefined when nothing is to be shown.
 */
export function useStreakLook(
  { streak, streakHidden }: ConversationMeta,
  kind: StreakKind,
): StreakLook | undefined {
  const enabled = useStreaksEnabled();
  const view = plainView(kind, streak);
  const look = streakRowLook(view, streak?.style, { enabled, hidden: streakHidden ?? false });
  return look.ring || look.glyph ? { ...look, view } : undefined;
}

/** This follows the clock for a screen that shows a single conversation. */
export function useStreakKind(conversation: ConversationMeta): StreakKind {
  const config = useStreakConfig();
  return streakPhase(conversation.streak, useStreakClock([conversation], config), config).kind;
}
