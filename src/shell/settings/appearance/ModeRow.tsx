/*
 * Draws one theme mode as a radio row, with a ring, a dot when it is selected, and a label. It
 * keeps no choice of its own: the parent says which mode is selected and acts on the press.
 */
import { t } from "../../../foundation/i18n/translate";
import { fontSize, KeepRound, lineHeight, makeStyles, spacing } from "../../../foundation/theme";
import type { ThemeMode } from "../../../foundation/theme/themeStore";
import { Pressable, Text, View } from "../../../foundation/trackedToolkit";

interface ModeRowProps {
  mode: ThemeMode;
  selected: boolean;
  onPress(): void;
}

/**
 * A function, so that the text is looked up at each render and not once at load. The key is built
 * from the mode, so every mode needs its translation.
 */
const modeLabel = (mode: ThemeMode) => t(`settings.theme.${mode}`);

export function ModeRow({ mode, selected, onPress }: ModeRowProps) {
  const styles = useStyles();
  return (
    <Pressable
      testID={`theme-mode-${mode}`}
      accessibilityRole="radio"
      accessibilityState={{ checked: selected }}
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      {/* A square one would read as a checkbox. */}
      <KeepRound>
        <View style={[styles.ring, selected && styles.selectedRing]}>
          {selected && <View style={styles.dot} />}
        </View>
      </KeepRound>
      <Text style={styles.label}>{modeLabel(mode)}</Text>
    </Pressable>
  );
}

/**
 * Each radius is half the width, which makes a circle: 22 gives 11, and 10 gives 5. Inside the
 * 2-wide border the ring has 18 left, so the dot has 4 around it. The row has a minimum height
 * only and can grow with larger type.
 */
const useStyles = makeStyles(({ colors }) => ({
  row: {
    minHeight: 48,
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
  },
  pressed: { opacity: 0.7 },
  ring: {
    width: 22,
    height: 22,
    borderRadius: 11,
    borderWidth: 2,
    borderColor: colors.muted,
    alignItems: "center",
    justifyContent: "center",
  },
  selectedRing: { borderColor: colors.brand },
  dot: { width: 10, height: 10, borderRadius: 5, backgroundColor: colors.brand },
  label: { flex: 1, color: colors.ink, fontSize: fontSize.md, lineHeight: lineHeight.md },
}));
