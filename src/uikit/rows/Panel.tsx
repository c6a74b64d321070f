/*
 * Draws the grouped surfaces that rows sit on, with an optional heading above the rows and
 * hairlines between them. The palette picks a look from one table, and the panel, its caption and
 * its divider all read that table, so a difference between palettes belongs there and not in a
 * condition inside a component. Panel is a whole card, while PanelPiece builds such a surface out
 * of list items. Pressable or not, captions pass through PanelCaption, which keeps their text and
 * colour alike.
 */
import type { ReactNode } from "react";
import {
  type ByPalette,
  fontSize,
  fontWeight,
  makeStyles,
  radius,
  spacing,
  useTheme,
  useVariant,
} from "../../foundation/theme";
import {
  Pressable,
  type StyleProp,
  StyleSheet,
  Text,
  View,
  type ViewStyle,
} from "../../foundation/trackedToolkit";
import { IconChevron } from "../icons/arrows";

interface PanelLook {
  /**
   * Laid over the shared plane style but under the caller's own, so a look can cancel the margin
   * and the surface colour and a caller can still override both.
   */
  plane?: ViewStyle;
  hasDividers: boolean;
  captionText(caption: string): string;
  captionColor: "brand" | "muted";
  /** Without cards to tell the groups apart, every group needs a heading. */
  showsLabel: boolean;
}

const LOOKS: ByPalette<PanelLook> = {
  zuna: { hasDividers: true, captionText: (caption) => caption, captionColor: "brand", showsLabel: false },
  console: {
    plane: { backgroundColor: "transparent", marginHorizontal: 0 },
    hasDividers: false,
    // A caption "Интерфейс" is drawn as "# интерфейс".
    captionText: (caption) => `# ${caption.toLocaleLowerCase()}`,
    captionColor: "muted",
    showsLabel: true,
  },
};

interface PlaneProps {
  caption?: string;
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

interface PanelProps extends PlaneProps {
  /** This caption shows only in a look that gives every group a heading. */
  label?: string;
  onCaptionPress?(): unknown;
}

export function Panel({ caption, label, onCaptionPress, children, style }: PanelProps) {
  const look = useVariant(LOOKS);
  const styles = useStyles();
  // A caption wins over the label in both looks. With ?? an empty caption wins too and then counts
  // as no heading, so passing "" hides the label even where showsLabel is true.
  const heading = caption ?? (look.showsLabel ? label : undefined);
  return (
    <View style={[styles.plane, styles.card, look.plane, style]}>
      {heading && onCaptionPress ? <CaptionLink caption={heading} onPress={onCaptionPress} /> : null}
      {heading && !onCaptionPress ? <PanelCaption>{heading}</PanelCaption> : null}
      {children}
    </View>
  );
}

/** One slice of a panel whose rows are separate items of a scrolling list. */
export function PanelPiece({
  first,
  last,
  caption,
  children,
  style,
}: PlaneProps & { first?: boolean; last?: boolean }) {
  // A piece leaves out the card style, as a top margin or full rounding would break the surface
  // between neighbouring items. An item that is both first and last gets all four corners.
  const look = useVariant(LOOKS);
  const styles = useStyles();
  return (
    <View style={[styles.plane, first && styles.first, last && styles.last, look.plane, style]}>
      {caption ? <PanelCaption>{caption}</PanelCaption> : null}
      {children}
    </View>
  );
}

export function PanelCaption({ children }: { children: string }) {
  const { colors } = useTheme();
  const look = useVariant(LOOKS);
  const styles = useStyles();
  return (
    <Text style={[styles.caption, { color: colors[look.captionColor] }]}>{look.captionText(children)}</Text>
  );
}

/**
 * Returns nothing in a look without dividers, so callers can place it unconditionally. The inset
 * moves only the left end of the line.
 */
export function PanelDivider({ inset = spacing.lg }: { inset?: number }) {
  const look = useVariant(LOOKS);
  const styles = useStyles();
  return look.hasDividers ? <View style={[styles.divider, { marginLeft: inset }]} /> : null;
}

function CaptionLink({ caption, onPress }: { caption: string; onPress(): unknown }) {
  const { colors } = useTheme();
  const look = useVariant(LOOKS);
  const styles = useStyles();
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onPress}
      style={({ pressed }) => [styles.link, pressed && styles.pressed]}
    >
      <PanelCaption>{caption}</PanelCaption>
      <View style={styles.chevron}>
        <IconChevron color={colors[look.captionColor]} size={16} />
      </View>
    </Pressable>
  );
}

/**
 * The chevron's negative margin takes back part of the caption's right padding, which would
 * otherwise hold the two apart. The clipping in plane keeps row backgrounds inside the rounded
 * corners.
 */
const useStyles = makeStyles(({ colors }) => ({
  plane: { marginHorizontal: spacing.lg, backgroundColor: colors.surface, overflow: "hidden" },
  card: { marginTop: spacing.md, borderRadius: radius.lg },
  first: { borderTopLeftRadius: radius.lg, borderTopRightRadius: radius.lg, paddingTop: spacing.xs },
  last: { borderBottomLeftRadius: radius.lg, borderBottomRightRadius: radius.lg, paddingBottom: spacing.xs },
  caption: {
    paddingHorizontal: spacing.lg,
    paddingTop: spacing.md,
    paddingBottom: spacing.xs,
    fontSize: fontSize.sm,
    fontWeight: fontWeight.medium,
  },
  link: { minHeight: 44, flexDirection: "row", alignItems: "center" },
  pressed: { opacity: 0.6 },
  // The caption's text sits below the middle of its padding.
  chevron: { marginLeft: -spacing.md, marginTop: spacing.md - spacing.xs },
  divider: { height: StyleSheet.hairlineWidth, backgroundColor: colors.divider },
}));
