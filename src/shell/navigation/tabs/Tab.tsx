/*
 * Draws one button of the tab bar: an icon with its badge, and a label below. What it shows comes
 * from the navigator's options, and its colours and shape from the theme and the current variant.
 * It keeps no state: selection and presses belong to the bar that renders it. The badge is drawn
 * inside the icon's box, which also serves as the button's description for screen readers.
 */
import { useId } from "react";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, radius, useTheme, useVariant } from "../../../foundation/theme";
import { Text, View } from "../../../foundation/trackedToolkit";
import type { BottomTabNavigationOptions } from "../../../platform/navigation";
import { PressableScale } from "../../../uikit/UiKit";

interface TabProps {
  name: string;
  options: BottomTabNavigationOptions;
  isSelected: boolean;
  onPress(): void;
  onLongPress(): void;
}

/**
 * The badge's place is worked out from this size too, so a larger icon moves the badge along with
 * it.
 */
const ICON_SIZE = 22;
const PRESSED_SCALE = 0.95;
const MAX_BADGE_COUNT = 99;
/** Any larger, the longest label touches the edges of its quarter of a narrow phone. */
const MAX_LABEL_SCALE = 1.15;

/**
 * What differs between the variants. One marks the selected tab with a filled pill; the other
 * leaves the pill empty and sets its label in a size and spacing of its own. In both the selected
 * tab takes the brand colour.
 */
const LOOKS = {
  zuna: { fillsSelected: true, label: undefined },
  console: { fillsSelected: false, label: { fontSize: 11, letterSpacing: -0.3 } },
};

export function Tab({ name, options, isSelected, onPress, onLongPress }: TabProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  const look = useVariant(LOOKS);
  // Links the button to the box with the badge. The box is hidden from screen readers as content,
  // yet `aria-describedby` may still point to it: the button's name stays the plain label, and the
  // badge is read as its description.
  const badgeId = useId();
  // A route without a title, or without options at all as in the bar's tests, falls back on its
  // name.
  const title = options.title ?? name;
  const color = isSelected ? colors.brand : colors.muted;

  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityState={{ selected: isSelected }}
      accessibilityLabel={options.tabBarAccessibilityLabel}
      aria-describedby={badgeId}
      scaleTo={PRESSED_SCALE}
      onPress={onPress}
      onLongPress={onLongPress}
      style={[styles.pill, isSelected && look.fillsSelected && styles.filled]}
    >
      <View aria-hidden id={badgeId}>
        {options.tabBarIcon?.({ focused: isSelected, color, size: ICON_SIZE })}
        <TabBadge value={options.tabBarBadge} />
      </View>
      <Text
        numberOfLines={1}
        maxFontSizeMultiplier={MAX_LABEL_SCALE}
        style={[styles.label, look.label, { color }]}
      >
        {title}
      </Text>
    </PressableScale>
  );
}

/** An empty text is a dot. */
function TabBadge({ value }: { value: number | string | undefined }) {
  const styles = useStyles();
  if (value === undefined) return null;
  // Has to come before the label and the number: an empty text would otherwise give an empty
  // badge. A number 0 is not caught here and would be drawn as "0".
  if (value === "") return <View style={styles.dot} />;
  // The spoken label gets the whole count, though the drawn one is capped: 99 is drawn as "99",
  // while 150 is drawn as "99+" and still passed on here as 150. A text is both drawn and spoken
  // as it is.
  const label = typeof value === "number" ? t("chats.marks.new", { count: value }) : value;
  return (
    <View accessibilityRole="image" accessibilityLabel={label} style={styles.badge}>
      <Text allowFontScaling={false} style={styles.badgeText}>
        {typeof value === "number" && value > MAX_BADGE_COUNT ? `${MAX_BADGE_COUNT}+` : value}
      </Text>
    </View>
  );
}

/**
 * The badge starts at 22 - 8 = 14 from the left of the icon's box, so it covers the icon's last 8
 * units and grows to the right. Its least width equals its height, which keeps a single digit
 * round.
 */
const useStyles = makeStyles(({ colors }) => ({
  pill: { flex: 1, height: 52, borderRadius: radius.lg, alignItems: "center", justifyContent: "center" },
  filled: { backgroundColor: colors.tabActiveBg },
  label: { marginTop: 2, fontSize: fontSize.xs, fontWeight: fontWeight.semibold },
  dot: {
    position: "absolute",
    top: -2,
    right: -2,
    width: 8,
    height: 8,
    borderRadius: radius.pill,
    backgroundColor: colors.danger,
  },
  // Held by its left edge, so that a longer number grows away from the icon.
  badge: {
    position: "absolute",
    top: -4,
    left: ICON_SIZE - 8,
    minWidth: 16,
    height: 16,
    paddingHorizontal: 4,
    borderRadius: radius.pill,
    alignItems: "center",
    justifyContent: "center",
    backgroundColor: colors.danger,
  },
  badgeText: { color: "#FFFFFF", fontSize: 10, fontWeight: fontWeight.bold },
}));
