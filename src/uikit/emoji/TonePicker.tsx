/*
 * Lays a backdrop over the panel with a row of buttons, the plain emoji first and then its tones.
 * It does not close itself after a pick: the panel's pick handler does that, while a press on the
 * backdrop calls onClose.
 */
import { makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { Backdrop } from "../modals/Backdrop";
import { EmojiKey } from "./EmojiKey";
import type { PickEmoji } from "./EmojiRow";
import type { EmojiItem } from "./emojiCatalogue";

interface TonePickerProps {
  item: EmojiItem;
  onPick: PickEmoji;
  onClose(): void;
}

export function TonePicker({ item: { emoji, tones = [] }, onPick, onClose }: TonePickerProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  // Each button passes the base, even the plain one, so going back to no tone is also handed on as
  // a choice for that emoji.
  return (
    <View style={[StyleSheet.absoluteFill, styles.overlay]}>
      <Backdrop color={colors.overlay} onPress={onClose} />
      <View testID="tone-picker" style={styles.row}>
        {[emoji, ...tones].map((glyph) => (
          <EmojiKey key={glyph} glyph={glyph} size={44} glyphSize={28} onPress={() => onPick(glyph, emoji)} />
        ))}
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  overlay: { alignItems: "center", justifyContent: "center" },
  row: {
    flexDirection: "row",
    padding: spacing.sm,
    borderRadius: radius.lg,
    backgroundColor: colors.surface,
  },
}));
