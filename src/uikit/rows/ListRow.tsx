import type { ReactNode } from "react";
import {
  fontSize,
  fontWeight,
  lineHeight,
  makeStyles,
  radius,
  spacing,
  useTheme,
  useVariant,
} from "../../foundation/theme";
import { Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { IconChevron } from "../icons/arrows";

interface SubtitleProps {
  subtitle?: string;
  subtitleColor?: string;
  subtitleLines?: number;
  subtitleIcon?: ReactNode;
  /** A short word in a colour of its own, before the subtitle. */
  subtitleTag?: string;
  subtitleTagColor?: string;
}

export interface ListRowProps extends SubtitleProps {
  title: string;
  titleColor?: string;
  titleLines?: number;
  regularTitle?: boolean;
  left?: ReactNode;
  /** May hold controls of its own. */
  right?: ReactNode;
  chevron?: boolean;
  onPress?(): unknown;
  onLongPress?(): unknown;
  /** Told to screen readers only; the caller shows it, as by a tick on the right. */
  selected?: boolean;
  /** "flat" is for a row inside a panel. */
  variant?: "card" | "flat";
  dense?: boolean;
  /** The texts take as many lines as they need, and the row grows around them. */
  wraps?: boolean;
  disabled?: boolean;
  testID?: string;
}

const LOOKS = {
  zuna: { ripple: "brandSoft", alwaysDense: false },
  console: { ripple: "border", alwaysDense: true },
} as const;

/** Any larger, and the longest words of a wrapping title would be broken on a narrow phone. */
const MAX_WRAPPING_TITLE_SCALE = 1.15;

export function ListRow(props: ListRowProps) {
  const { title, titleColor, regularTitle, left, right, chevron, selected, testID } = props;
  const { onPress, onLongPress, variant = "card", dense = false, wraps = false, disabled = false } = props;
  const { colors } = useTheme();
  const look = useVariant(LOOKS);
  const styles = useStyles();

  const isPressable = !disabled && Boolean(onPress ?? onLongPress);
  const rowStyle = [
    styles.row,
    (dense || look.alwaysDense) && styles.dense,
    variant === "card" && styles.card,
  ];
  const trailing = right ?? (chevron && <IconChevron color={colors.muted} size={20} />);

  // The button role is on the texts, whose presses bubble up to the row, because a button may not contain the
  // controls on the right.
  const content = (
    <>
      <Slot>{left}</Slot>
      <View
        accessibilityRole={isPressable || disabled ? "button" : undefined}
        accessibilityState={{ selected, disabled }}
        style={[styles.texts, wraps && !look.alwaysDense && styles.roomy]}
      >
        <Text
          numberOfLines={wraps ? undefined : (props.titleLines ?? 1)}
          maxFontSizeMultiplier={wraps ? MAX_WRAPPING_TITLE_SCALE : undefined}
          style={[styles.title, regularTitle && styles.regular, { color: titleColor ?? colors.ink }]}
        >
          {title}
        </Text>
        <Subtitle {...props} />
      </View>
      <Slot>{trailing}</Slot>
    </>
  );

  if (!isPressable) {
    return (
      <View testID={testID} style={[rowStyle, disabled && styles.disabled]}>
        {content}
      </View>
    );
  }
  return (
    <Pressable
      tabIndex={-1}
      testID={testID}
      onPress={onPress}
      onLongPress={onLongPress}
      style={({ pressed }) => [rowStyle, pressed && styles.pressed]}
    >
      {({ pressed }) => (
        <>
          {pressed && (
            <View
              style={[StyleSheet.absoluteFill, styles.ripple, { backgroundColor: colors[look.ripple] }]}
            />
          )}
          {content}
        </>
      )}
    </Pressable>
  );
}

function Slot({ children }: { children: ReactNode }) {
  const styles = useStyles();
  return children ? <View style={styles.slot}>{children}</View> : null;
}

function Subtitle({
  subtitle,
  subtitleColor,
  subtitleLines = 2,
  subtitleIcon,
  subtitleTag,
  subtitleTagColor,
  wraps,
}: ListRowProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  if (!subtitle && !subtitleTag) return null;
  return (
    <Text
      numberOfLines={wraps ? undefined : subtitleLines}
      style={[styles.subtitle, { color: subtitleColor ?? colors.muted }]}
    >
      {subtitleIcon ? (
        <>
          <View style={styles.subtitleIcon}>{subtitleIcon}</View>{" "}
        </>
      ) : null}
      {subtitleTag ? (
        <Text style={[styles.tag, { color: subtitleTagColor ?? colors.positive }]}>{subtitleTag}</Text>
      ) : null}
      {subtitleTag && subtitle ? " · " : null}
      {subtitle}
    </Text>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  row: {
    minHeight: 72,
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
  },
  dense: { minHeight: 44 },
  card: {
    marginHorizontal: spacing.lg,
    marginVertical: spacing.xs,
    borderRadius: radius.lg,
    backgroundColor: colors.surface,
    overflow: "hidden",
  },
  pressed: { opacity: 0.7 },
  ripple: { pointerEvents: "none" },
  disabled: { opacity: 0.55 },
  slot: { paddingVertical: 6 },
  texts: {
    flex: 1,
    alignSelf: "stretch",
    justifyContent: "center",
    gap: 2,
    paddingVertical: spacing.sm,
    // A focus ring that lies inside the box must not touch the letters. It takes the box's corners.
    marginHorizontal: -6,
    paddingHorizontal: 6,
    borderRadius: radius.sm,
  },
  roomy: { paddingVertical: spacing.md },
  title: { fontSize: fontSize.md, lineHeight: lineHeight.md, fontWeight: fontWeight.semibold },
  regular: { fontWeight: fontWeight.regular },
  subtitle: { fontSize: fontSize.sm, lineHeight: lineHeight.sm },
  subtitleIcon: { top: 2 },
  tag: { fontWeight: fontWeight.semibold },
}));
