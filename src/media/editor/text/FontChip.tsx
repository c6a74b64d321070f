/*
 * Draws one font choice as a pill-shaped button, with the label painted on a small canvas and at
 * most one mark beside it. The mark follows the load status: a download icon when idle, a spinner
 * while loading, a refresh icon after a failure, and none once ready. The chip keeps no state, so
 * the parent supplies the status and decides in `onPress` what a press does.
 */
import { t } from "../../../foundation/i18n/translate";
import { ActivityIndicator, Pressable, StyleSheet, View } from "../../../foundation/trackedToolkit";
import { CanvasView } from "../../../platform/canvasView";
import { IconDownload, IconRefresh } from "../../../uikit/UiKit";
import { EDITOR_COLORS } from "../controls/editorColors";
import { lineParagraph } from "./drawText";
import type { FontStatus } from "./fontLoader";
import type { TextFont } from "./fonts";

const MARK_SIZE = 14;

interface FontChipProps {
  font: TextFont;
  label: string;
  selected: boolean;
  status: FontStatus;
  onPress(): void;
}

/** A font's name in that font, once it has arrived. */
export function FontChip({ font, label, selected, status, onPress }: FontChipProps) {
  // Measured anew on a render, because the face behind `font.id`, and the width with it, changes
  // once the font is ready.
  const paragraph = lineParagraph(label, font.id, { color: EDITOR_COLORS.content, fontSize: 17 });
  // Rounded up so that the line fits its canvas, with two points to spare in width: 40.3 becomes
  // 43.
  const size = { width: Math.ceil(paragraph.width) + 2, height: Math.ceil(paragraph.height) };
  // The canvas has `status` among its deps because the drawing changes when the font arrives,
  // while label and font stay the same.
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      aria-pressed={selected}
      aria-busy={status === "loading"}
      hitSlop={0}
      onPress={onPress}
      style={[styles.chip, selected && styles.selected]}
    >
      <CanvasView
        style={size}
        deps={[label, font, status]}
        draw={(canvas) => paragraph.paint(canvas, 1, 0)}
      />
      {status === "idle" && <IconDownload size={MARK_SIZE} color={EDITOR_COLORS.dimContent} />}
      {status === "loading" && (
        <ActivityIndicator
          accessibilityLabel={t("photoEdit.fontLoading")}
          size={MARK_SIZE}
          color={EDITOR_COLORS.content}
        />
      )}
      {status === "failed" && (
        <View accessibilityRole="image" accessibilityLabel={t("photoEdit.fontRetry")}>
          <IconRefresh size={MARK_SIZE} color={EDITOR_COLORS.warning} />
        </View>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  chip: {
    height: 36,
    flexDirection: "row",
    alignItems: "center",
    gap: 6,
    paddingHorizontal: 14,
    borderRadius: 18,
    borderWidth: 1,
    borderColor: EDITOR_COLORS.hairline,
  },
  selected: { borderColor: EDITOR_COLORS.accent, backgroundColor: EDITOR_COLORS.selected },
});
