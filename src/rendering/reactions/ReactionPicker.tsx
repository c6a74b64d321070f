/*
 * Draws an emoji panel over the lower half of the window, with a dimmed area above it that closes
 * the picker when pressed. The sheet wraps the layer in a modal of its own, and the layer also
 * works alone. Both only report through `onClose` and `onPick`, so closing after a pick is left to
 * the caller.
 */
import { makeStyles, radius } from "../../foundation/theme";
import { Pressable, StyleSheet, useWindowDimensions, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { EmojiPanel } from "../../uikit/emoji/EmojiPanel";
import { PAGE_COLUMN } from "../../uikit/frames/pageColumn";
import { AppModal } from "../../uikit/modals/AppModal";

interface ReactionPickerProps {
  onClose(): void;
  onPick(emoji: string): void;
}

/**
 * The layer is mounted only while `visible`, so its state starts anew with each opening.
 */
export function ReactionPickerSheet({ visible, ...picker }: ReactionPickerProps & { visible: boolean }) {
  return (
    <AppModal visible={visible} transparent animationType="slide" onRequestClose={picker.onClose}>
      {visible && <ReactionPickerLayer {...picker} />}
    </AppModal>
  );
}

/** The picker over its parent, for a view that fills the screen already. */
export function ReactionPickerLayer({ onClose, onPick }: ReactionPickerProps) {
  const styles = useStyles();
  // The bottom inset is padding within this height, so the panel does not grow by it.
  const height = Math.round(useWindowDimensions().height / 2);
  const paddingBottom = useSafeAreaInsets().bottom;
  return (
    <View style={[StyleSheet.absoluteFill, styles.layer]}>
      <Pressable testID="backdrop" tabIndex={-1} onPress={onClose} style={styles.backdrop} />
      <View style={[styles.panel, { height, paddingBottom }]}>
        <EmojiPanel onPick={onPick} />
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  layer: { backgroundColor: "rgba(0,0,0,0.4)" },
  backdrop: { flex: 1, cursor: "auto" },
  panel: {
    ...PAGE_COLUMN,
    borderTopLeftRadius: radius.lg,
    borderTopRightRadius: radius.lg,
    backgroundColor: colors.surface,
    overflow: "hidden",
  },
}));
