/*
 * Draws a sticker at the top left and a caption near the bottom for one kind of mood, filling the
 * parent without taking touches. The code given as a prop is first looked up, and the kind found
 * supplies the sticker and both caption texts. The custom kind has no drawing, so it gets the
 * caption alone.
 */
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, radius, spacing } from "../../../foundation/theme";
import { StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import { MOOD_KIND_CUSTOM, moodKindOf } from "../../../uikit/moods/kinds";
import { MoodHintIllustration } from "./MoodHintIllustration";

/**
 * At 96 wide, the drawing comes out 96 * 146 / 120 = 116.8 high.
 */
const STICKER_WIDTH = 96;
const RECORDER_BAR_HEIGHT = 120;

/** Lies over the camera and shows which face to make. */
export function MoodHintCard({ kind: code }: { kind: string }) {
  const kind = moodKindOf(code);
  // A code that finds no kind draws nothing at all, not an empty caption.
  if (!kind) return null;
  return (
    <View style={[StyleSheet.absoluteFill, styles.layer]}>
      {kind.code !== MOOD_KIND_CUSTOM && (
        <View style={styles.sticker}>
          <MoodHintIllustration kind={kind.code} size={STICKER_WIDTH} />
        </View>
      )}
      <View style={styles.caption}>
        <Text style={styles.label}>{t(kind.labelKey)}</Text>
        <Text style={styles.hint}>{t(kind.hintKey)}</Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  layer: { pointerEvents: "none" },
  sticker: { position: "absolute", top: 2 * spacing.xl, left: spacing.lg },
  caption: {
    position: "absolute",
    left: spacing.lg,
    right: spacing.lg,
    bottom: 2 * spacing.xl + RECORDER_BAR_HEIGHT,
    alignItems: "center",
    gap: 2,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderRadius: radius.md,
    backgroundColor: "rgba(0,0,0,0.45)",
  },
  label: { color: "#fff", fontSize: fontSize.md, fontWeight: fontWeight.semibold },
  hint: { color: "#fff", fontSize: fontSize.sm, textAlign: "center" },
});
