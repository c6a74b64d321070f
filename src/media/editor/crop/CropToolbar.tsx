/*
 * Puts together the controls of the crop tool: chips for the aspect ratio, the dial for
 * straightening, and buttons to rotate, reset and flip. It keeps no state and computes no crop.
 * The owner passes in the current aspect and angle, gets each action through a callback, and
 * renders the toolbar again with the outcome.
 */
import { t } from "../../../foundation/i18n/translate";
import { Pressable, StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import { IconFlipH, IconRotateLeft } from "../../../uikit/UiKit";
import { ChipRow } from "../controls/ChipRow";
import { DONE_BUTTON_ROOM, EDITOR_COLORS } from "../controls/editorColors";
import { ASPECT_IDS, type AspectId } from "../document/aspects";
import { StraightenDial } from "./StraightenDial";

interface CropToolbarProps {
  aspect: AspectId;
  straighten: number;
  /** Also for the present lock, which fits the crop anew. */
  onAspect(id: AspectId): void;
  /**
   * The dial calls this and `onStraightenEnd` around its changes, for a drag as well as for an
   * accessibility step.
   */
  onStraightenBegin(): void;
  /**
   * The absolute angle for the photo, not the difference from the previous one.
   */
  onStraighten(degrees: number): void;
  onStraightenEnd(): void;
  /**
   * Comes from a double tap on the dial, after the second tap has already had its begin and end.
   * It is separate from `onReset`, which belongs to the reset button.
   */
  onStraightenReset(): void;
  onRotate(): void;
  onFlip(): void;
  onReset(): void;
}

/**
 * Shared by the three buttons of the bottom row. The larger touch area makes up for their small
 * icons and text; the chips set theirs to 0 instead.
 */
const ACTION = { accessibilityRole: "button", hitSlop: 12 } as const;

/**
 * The ids with a word for a name are translated, and "1:1" is called a square. Other ids, such as
 * "3:2", are readable as they are and serve as their own label.
 */
function aspectLabel(id: AspectId): string {
  if (id === "free" || id === "original") return t(`photoEdit.aspect.${id}`);
  return id === "1:1" ? t("photoEdit.aspect.square") : id;
}

export function CropToolbar(props: CropToolbarProps) {
  return (
    <>
      <ChipRow>
        {ASPECT_IDS.map((id) => (
          <Pressable
            key={id}
            accessibilityRole="button"
            aria-pressed={id === props.aspect}
            hitSlop={0}
            onPress={() => props.onAspect(id)}
            style={[styles.chip, id === props.aspect && styles.currentChip]}
          >
            <Text style={[styles.chipText, id === props.aspect && styles.currentChipText]}>
              {aspectLabel(id)}
            </Text>
          </Pressable>
        ))}
      </ChipRow>
      <StraightenDial
        value={props.straighten}
        onBegin={props.onStraightenBegin}
        onChange={props.onStraighten}
        onEnd={props.onStraightenEnd}
        onReset={props.onStraightenReset}
      />
      <View style={styles.actions}>
        <Pressable {...ACTION} accessibilityLabel={t("photoEdit.rotate")} onPress={props.onRotate}>
          <IconRotateLeft size={24} color={EDITOR_COLORS.content} />
        </Pressable>
        <Pressable {...ACTION} onPress={props.onReset}>
          <Text style={styles.reset}>{t("photoEdit.reset")}</Text>
        </Pressable>
        <Pressable
          {...ACTION}
          accessibilityLabel={t("photoEdit.flip")}
          onPress={props.onFlip}
          style={styles.flip}
        >
          <IconFlipH size={24} color={EDITOR_COLORS.content} />
        </Pressable>
      </View>
    </>
  );
}

/**
 * The right padding keeps the flip button clear of the done button, and its own margin adds
 * another 12 points.
 */
const styles = StyleSheet.create({
  chip: {
    minWidth: 48,
    minHeight: 32,
    paddingHorizontal: 14,
    borderRadius: 16,
    alignItems: "center",
    justifyContent: "center",
    backgroundColor: EDITOR_COLORS.chip,
  },
  currentChip: { backgroundColor: EDITOR_COLORS.content },
  chipText: { color: EDITOR_COLORS.content, fontSize: 13 },
  currentChipText: { color: EDITOR_COLORS.background, fontWeight: "600" },
  actions: {
    height: 48,
    flexDirection: "row",
    alignItems: "center",
    justifyContent: "space-between",
    paddingLeft: 24,
    paddingRight: DONE_BUTTON_ROOM,
  },
  reset: { color: EDITOR_COLORS.content, fontSize: 14 },
  flip: { marginRight: 12 },
});
