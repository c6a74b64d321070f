/*
 * Draws a selectable card for one palette: a tiny chat in its colours above its name. Frame and
 * label follow the theme in force, while the preview looks up its colours by palette and scheme,
 * so a palette can be seen before it is chosen. The parent holds the selection.
 */
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, KeepRound, makeStyles, radius, spacing } from "../../../foundation/theme";
import { COLOR_SETS } from "../../../foundation/theme/ThemeProvider";
import type { ColorScheme, ThemePalette } from "../../../foundation/theme/themeStore";
import { Pressable, Text, View } from "../../../foundation/trackedToolkit";

interface PaletteCardProps {
  palette: ThemePalette;
  scheme: ColorScheme;
  selected: boolean;
  onPress(): void;
}

/**
 * Looked up by palette name, so a new palette needs an entry here as well as a colour set.
 */
const PREVIEWS = {
  zuna: { borderRadius: radius.sm, isOutlined: false },
  console: { borderRadius: 2, isOutlined: true },
};

/** The card does not grow with the type. */
const MAX_LABEL_SCALE = 1.15;

/**
 * Any palette but console gets the zuna name, so a third one would need its own branch.
 */
function paletteLabel(palette: ThemePalette): string {
  return palette === "console" ? t("settings.theme.paletteConsole") : t("settings.theme.paletteZuna");
}

export function PaletteCard({ palette, scheme, selected, onPress }: PaletteCardProps) {
  const styles = useStyles();
  // Shown on one line, where it may be cut, and given whole to screen readers.
  const label = paletteLabel(palette);
  return (
    <Pressable
      testID={`palette-${palette}`}
      accessibilityRole="radio"
      accessibilityLabel={label}
      accessibilityState={{ checked: selected }}
      onPress={onPress}
      style={[styles.card, selected && styles.selectedCard]}
    >
      {/* A preview shows its own palette's corners, whichever look is in force. */}
      <KeepRound>
        <Preview palette={palette} scheme={scheme} />
      </KeepRound>
      <Text
        numberOfLines={1}
        maxFontSizeMultiplier={MAX_LABEL_SCALE}
        style={[styles.label, selected && styles.selectedLabel]}
      >
        {label}
      </Text>
    </Pressable>
  );
}

/** A chat in miniature. */
function Preview({ palette, scheme }: Pick<PaletteCardProps, "palette" | "scheme">) {
  // These styles belong to the theme in force, so the preview takes only sizes and layout from
  // them and sets its colours inline.
  const styles = useStyles();
  const colors = COLOR_SETS[palette][scheme];
  const { borderRadius, isOutlined } = PREVIEWS[palette];
  // Gives a bubble either an outline or a fill, not both. For console that is a radius of 2 and a
  // 1.5 border with the wallpaper showing through; for zuna the border colour goes unused.
  const bubble = (backgroundColor: string, borderColor: string) => [
    { height: 14, borderRadius },
    isOutlined ? { borderWidth: 1.5, borderColor } : { backgroundColor },
  ];
  const incoming = bubble(colors.surface, colors.border);
  const outgoing = bubble(colors.bubbleMine, colors.bubbleMineBorder);
  return (
    <View style={[styles.preview, { borderRadius, backgroundColor: colors.wallpaper }]}>
      <View style={[styles.accent, { borderRadius, backgroundColor: colors.brand }]} />
      <View style={[incoming, { width: 48 }]} />
      <View style={[outgoing, { width: 42, alignSelf: "flex-end" }]} />
      <View style={[incoming, { width: 58 }]} />
    </View>
  );
}

/**
 * Either state leaves the same width inside: 128 - 2 * (5 + 1) and 128 - 2 * (4 + 2) both make
 * 116. In the preview the accent and three bubbles take 6 + 3 * 14 = 48 of the 92 in height, and
 * what the padding leaves of the rest is spread evenly between them.
 */
const useStyles = makeStyles(({ colors }) => ({
  // Frame and padding add up to the same in both states, so that nothing moves when a card is picked.
  card: { width: 128, padding: 5, borderWidth: 1, borderColor: colors.border, borderRadius: radius.md },
  selectedCard: { padding: 4, borderWidth: 2, borderColor: colors.brand },
  preview: { height: 92, padding: spacing.sm, justifyContent: "space-between" },
  accent: { width: 36, height: 6, alignSelf: "center" },
  label: {
    paddingTop: spacing.sm,
    paddingBottom: spacing.xs,
    color: colors.muted,
    fontSize: fontSize.sm,
    fontWeight: fontWeight.medium,
    textAlign: "center",
  },
  selectedLabel: { color: colors.brand },
}));
