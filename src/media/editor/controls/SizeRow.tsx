/*
 * Lays out a label, a slider and the current number in one row for choosing a size. The owner
 * holds the size: slides are passed to it unchanged, and the number shows what it gives back.
 */
import { t } from "../../../foundation/i18n/translate";
import { StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import { DONE_BUTTON_ROOM, EDITOR_COLORS } from "./editorColors";
import { StableSlider } from "./StableSlider";

interface SizeRowProps {
  /**
   * Only the text is rounded: 12.4 reads as 12, while the slider still gets 12.4.
   */
  size: number;
  min: number;
  max: number;
  onBegin?(): void;
  onSize(size: number): void;
  onEnd?(): void;
}

export function SizeRow({ size, min, max, onBegin, onSize, onEnd }: SizeRowProps) {
  return (
    <View style={styles.row}>
      <Text style={styles.label}>{t("photoEdit.size")}</Text>
      <StableSlider
        accessibilityLabel={t("photoEdit.size")}
        value={size}
        minimumValue={min}
        maximumValue={max}
        step={1}
        minimumTrackTintColor={EDITOR_COLORS.accent}
        maximumTrackTintColor={EDITOR_COLORS.hairline}
        thumbTintColor={EDITOR_COLORS.content}
        onSlidingStart={onBegin}
        onValueChange={onSize}
        onSlidingComplete={onEnd}
        style={styles.slider}
      />
      <Text style={styles.number}>{Math.round(size)}</Text>
    </View>
  );
}

/**
 * The number keeps a minimum width, so the slider beside it does not change its length when 9
 * becomes 10.
 */
const styles = StyleSheet.create({
  row: {
    height: 48,
    flexDirection: "row",
    alignItems: "center",
    paddingLeft: 16,
    paddingRight: DONE_BUTTON_ROOM,
  },
  label: { color: EDITOR_COLORS.dimContent, fontSize: 14 },
  slider: { flex: 1 },
  number: { minWidth: 26, color: EDITOR_COLORS.content, fontSize: 14, textAlign: "right" },
});
