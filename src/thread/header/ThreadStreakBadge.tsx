/*
 * Draws the streak indicator as a small button that can sit inside the header title, leaving the
 * tap to the caller.
 */
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { Pressable } from "../../foundation/trackedToolkit";
import type { StreakView } from "../../uikit/streaks/streakView";
import { StreakIndicator } from "../../uikit/UiKit";

interface ThreadStreakBadgeProps {
  view: StreakView;
  style: string | undefined;
  onPress(): void;
}

/**
 * The touch area reaches 10 points past the indicator on each side without changing the layout.
 */
export function ThreadStreakBadge({ view: { kind, stage }, style, onPress }: ThreadStreakBadgeProps) {
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={t("streak.card.title")}
      hitSlop={10}
      onPress={onPress}
    >
      <StreakIndicator style={style} kind={kind} stage={stage} backdrop={colors.background} />
    </Pressable>
  );
}
