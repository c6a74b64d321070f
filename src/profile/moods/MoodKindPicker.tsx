/*
 * Shows the kinds of mood as a grid of tiles in a bottom sheet and reports the code of the tile
 * that is pressed. Each kind is drawn as an illustration, except the custom one, which gets a
 * dashed tile with an icon and its name.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { Pressable, Text, View } from "../../foundation/trackedToolkit";
import { BottomSheet } from "../../uikit/modals/BottomSheet";
import { SheetScrollView } from "../../uikit/modals/SheetScrollView";
import { SheetTitle } from "../../uikit/modals/SheetTitle";
import { MOOD_KIND_CUSTOM, MOOD_KINDS, type MoodKindCode } from "../../uikit/moods/kinds";
import { IconSmile } from "../../uikit/UiKit";
import { MOOD_HINT_ASPECT, MoodHintIllustration } from "./hint/MoodHintIllustration";

interface MoodKindPickerProps {
  visible: boolean;
  onClose(): void;
  onPick(code: MoodKindCode): void;
}

/**
 * Shared by the illustrations and the custom tile, so that they line up in the grid.
 */
const TILE_WIDTH = 72;

export function MoodKindPicker({ visible, onClose, onPick }: MoodKindPickerProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  // A press only reports the code; the parent hides the sheet by changing `visible`. The label for
  // screen readers sits on the pressable, since an illustrated tile has no text of its own here.
  // The custom name stays on one line and grows little with the system font, because its tile has
  // a fixed size.
  return (
    <BottomSheet visible={visible} onClose={onClose} animationType="fade">
      <SheetTitle text={t("mood.pickKind")} />
      <SheetScrollView bounces={false} contentContainerStyle={styles.grid}>
        {MOOD_KINDS.map(({ code, labelKey }) => (
          <Pressable
            key={code}
            accessibilityRole="button"
            accessibilityLabel={t(labelKey)}
            onPress={() => onPick(code)}
            style={({ pressed }) => [styles.cell, pressed && styles.pressed]}
          >
            {code === MOOD_KIND_CUSTOM ? (
              <View style={styles.custom}>
                <IconSmile color={colors.muted} size={28} />
                <Text numberOfLines={1} maxFontSizeMultiplier={1.1} style={styles.customLabel}>
                  {t(labelKey)}
                </Text>
              </View>
            ) : (
              <MoodHintIllustration kind={code} size={TILE_WIDTH} />
            )}
          </Pressable>
        ))}
      </SheetScrollView>
    </BottomSheet>
  );
}

/**
 * Three cells of 33.33% come to 99.99%, so the third still fits in the row and the fourth wraps.
 * The custom tile takes its height from the aspect of the illustrations.
 */
const useStyles = makeStyles(({ colors }) => ({
  grid: { flexDirection: "row", flexWrap: "wrap", paddingHorizontal: spacing.sm },
  cell: { width: "33.33%", alignItems: "center", paddingVertical: spacing.sm, borderRadius: radius.md },
  pressed: { backgroundColor: colors.surfaceMuted },
  custom: {
    width: TILE_WIDTH,
    height: TILE_WIDTH * MOOD_HINT_ASPECT,
    alignItems: "center",
    justifyContent: "center",
    gap: spacing.xs,
    borderWidth: 1.5,
    borderStyle: "dashed",
    borderColor: colors.muted,
    borderRadius: radius.lg,
  },
  customLabel: { color: colors.muted, fontSize: fontSize.xs },
}));
