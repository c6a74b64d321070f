/*
 * Draws a check mark on a filled disc, named to screen readers as an official account.
 */
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { View } from "../../foundation/trackedToolkit";
import { Circle, Path, Svg } from "../../platform/svg";

/**
 * The shapes lie on a 24 by 24 grid scaled to `size`: at 15, the 2.4 stroke is 1.5 wide. `color`
 * replaces only the disc's fill.
 */
export function VerifiedBadge({ size = 15, color }: { size?: number; color?: string }) {
  const { colors } = useTheme();
  return (
    <View accessibilityRole="image" accessibilityLabel={t("common.officialAccount")}>
      <Svg width={size} height={size} viewBox="0 0 24 24">
        <Circle cx={12} cy={12} r={11} fill={color ?? colors.brand} />
        <Path
          d="M7.5 12.5l3 3 6-6.5"
          fill="none"
          stroke={colors.onAccent}
          strokeWidth={2.4}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      </Svg>
    </View>
  );
}
