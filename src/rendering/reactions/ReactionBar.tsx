/*
 * Draws a row of quick reactions, each marked if the user has it, and a last button for further
 * emoji. It keeps no state: the marks follow from the emoji passed in, and presses go straight to
 * the callbacks.
 */
import { QUICK_REACTIONS } from "../../chatdata/reactions/reactionRules";
import { t } from "../../foundation/i18n/translate";
import { fontWeight, makeStyles, spacing } from "../../foundation/theme";
import { Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";

/**
 * Half of this is the corner radius, which makes a full-sized button round.
 */
const BUTTON_SIZE = 44;

interface ReactionBarProps {
  /** The emoji that the user has on the message. */
  mine: readonly string[];
  /**
   * Called for a marked emoji too; the bar does not tell adding from taking away.
   */
  onPick(emoji: string): void;
  onMore(): void;
}

export function ReactionBar({ mine, onPick, onMore }: ReactionBarProps) {
  const styles = useStyles();
  // A reaction outside the quick ones has no button of its own, so it takes the place of the "+"
  // on the last button. Only the first such emoji is shown, and pressing it still calls onMore.
  const mineFromPicker = mine.find((emoji) => !QUICK_REACTIONS.some((quick) => quick === emoji));
  return (
    <View style={styles.bar}>
      {QUICK_REACTIONS.map((emoji) => (
        <Pressable
          key={emoji}
          role="button"
          accessibilityLabel={emoji}
          aria-selected={mine.includes(emoji)}
          onPress={() => onPick(emoji)}
          style={({ pressed }) => [
            styles.button,
            mine.includes(emoji) && styles.selected,
            pressed && styles.filled,
          ]}
        >
          <Text allowFontScaling={false} style={styles.emoji}>
            {emoji}
          </Text>
        </Pressable>
      ))}
      <Pressable
        role="button"
        accessibilityLabel={t("chats.reactions.more")}
        onPress={onMore}
        style={({ pressed }) => [
          styles.button,
          mineFromPicker ? styles.selected : styles.filled,
          pressed && styles.faint,
        ]}
      >
        <Text allowFontScaling={false} style={mineFromPicker ? styles.emoji : styles.plus}>
          {mineFromPicker ?? "+"}
        </Text>
      </Pressable>
    </View>
  );
}

/**
 * The buttons may shrink below their set width, so that the row can fit a narrow container. A
 * pressed last button fades rather than fills, since it already has a background.
 */
const useStyles = makeStyles(({ colors }) => ({
  bar: {
    flexDirection: "row",
    justifyContent: "space-between",
    padding: spacing.xs,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
  },
  button: {
    flexShrink: 1,
    width: BUTTON_SIZE,
    height: BUTTON_SIZE,
    borderRadius: BUTTON_SIZE / 2,
    alignItems: "center",
    justifyContent: "center",
  },
  selected: { backgroundColor: colors.brandSoft },
  filled: { backgroundColor: colors.surfaceMuted },
  faint: { opacity: 0.6 },
  emoji: { fontSize: 26, color: colors.ink },
  plus: { fontSize: 22, fontWeight: fontWeight.semibold, color: colors.muted },
}));
