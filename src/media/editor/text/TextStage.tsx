/*
 * Shows the photo with its texts and hands touches on it to `beginTextTouch`. `useFrameLayout`
 * supplies the layout, and until its scale is above zero the photo is not drawn and touches are
 * ignored. The corners of the selected text, computed with the layout's matrix, feed both the
 * selection frame and the place of the delete button. The document and the ids come in as props
 * and changes leave through callbacks, so no edit is stored here.
 */
import { t } from "../../../foundation/i18n/translate";
import { KeepRound } from "../../../foundation/theme/consoleChrome";
import { Pressable, StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import type { PhotoEditLimits } from "../../../uikit/device/capabilities";
import { IconTrash } from "../../../uikit/UiKit";
import { EDITOR_COLORS } from "../controls/editorColors";
import { boundsOf, direction, distance, type Point, type Size } from "../document/geometry";
import { LimitHint, useLimitHint } from "../stage/LimitHint";
import { PhotoStack } from "../stage/PhotoStack";
import { Stage, type StageProps, useFrameLayout } from "../stage/Stage";
import { boxOf } from "./drawText";
import { usePhotoEditFonts } from "./fontLoader";
import { objectCorners } from "./objectGeometry";
import { canAddObject, objectById } from "./textObjects";
import { beginTextTouch, type TextCallbacks } from "./textTouch";

const DELETE_SIZE = 40;
/**
 * Free space between the button and the text's bounding box.
 */
const DELETE_TO_FRAME = 12;
/**
 * The least space kept between the button and the stage's edge.
 */
const DELETE_TO_EDGE = 4;

interface TextStageProps extends StageProps, TextCallbacks {
  limits: PhotoEditLimits;
  selectedId: string | null;
  editingId: string | null;
  onDelete(id: string): void;
}

/**
 * Starts at the top left and goes by the top right to the bottom right; `SelectionFrame` relies on
 * this order.
 */
type Corners = ReturnType<typeof objectCorners>;

export function TextStage(props: TextStageProps) {
  const { image, blur, doc, limits, selectedId, editingId, disabled } = props;
  const { size, layout, onLayout } = useFrameLayout(doc);
  const hint = useLimitHint();
  // The frame around a text changes when its font has arrived.
  usePhotoEditFonts();

  const isLaidOut = layout.scale > 0;
  const selected = objectById(doc, selectedId);
  // A text that is being edited gets no frame: `PhotoStack` hides it by the same `editingId`.
  const framed = isLaidOut && selectedId !== editingId ? selected : null;
  // Null without a framed text, which removes the frame and the delete button together.
  const corners = framed && objectCorners(doc.source, framed, boxOf(framed), layout.matrix);

  // With a text selected the tap is passed on even at the limit. The hint appears only when
  // nothing is selected and no further object may be added.
  function onTapEmpty(point: Point, rotation: number) {
    if (selected || canAddObject(doc, limits)) props.onTapEmpty(point, rotation);
    else hint.show(t("photoEdit.limitObjects"));
  }

  // In `onTouch` the local `onTapEmpty` must stand after the spread of the props, or the unguarded
  // callback would replace it and the limit would not be checked.
  return (
    <Stage
      testID="text-stage"
      onLayout={onLayout}
      onTouch={(at) =>
        isLaidOut && !disabled ? beginTextTouch({ ...props, layout, selected, onTapEmpty }, at) : undefined
      }
      controls={
        corners && (
          <DeleteButton
            place={deleteButtonPlace(corners, size)}
            disabled={disabled}
            onPress={() => props.onDelete(framed.id)}
          />
        )
      }
    >
      {isLaidOut && (
        <PhotoStack
          image={image}
          blur={blur}
          doc={doc}
          layout={layout}
          size={size}
          hiddenId={editingId}
          liftedId={selectedId}
        />
      )}
      {corners && <SelectionFrame corners={corners} />}
      {doc.objects.length === 0 && editingId === null && (
        <Text style={styles.hint}>{t("photoEdit.textHint")}</Text>
      )}
      <LimitHint text={hint.text} />
    </Stage>
  );
}

/** A turned view, which costs far less for each move than a canvas over the whole stage. */
function SelectionFrame({ corners: [topLeft, topRight, bottomRight] }: { corners: Corners }) {
  // Three corners are enough, since opposite sides of the box are equal.
  const [width, height] = [distance(topLeft, topRight), distance(topRight, bottomRight)];
  // The order matters: the view is moved to the top left corner and then turned about it, which
  // also needs the `transformOrigin` of "0 0". With corners at (100, 50) and (100, 150) the width
  // is 100 and the top edge runs straight down from (100, 50).
  const transform = [
    { translateX: topLeft.x },
    { translateY: topLeft.y },
    { rotate: `${direction(topLeft, topRight)}rad` },
  ];
  return (
    <View style={[styles.selection, { width, height, transform }]}>
      <KeepRound>
        <View style={styles.handle} />
      </KeepRound>
    </View>
  );
}

/** Above the frame, or below it where there is no room, and never outside the stage. */
export function deleteButtonPlace(corners: readonly Point[], { width, height }: Size): Point {
  // The upright box around the corners, so that a turned text is cleared as well.
  const { minX, maxX, minY, maxY } = boundsOf(corners);
  // Clamps one coordinate. On a length of 300 the range is 4 to 256, so 280 becomes 256 and -10
  // becomes 4. On a stage too short for both margins the outer `max` wins and the answer is 4.
  const within = (length: number, at: number) =>
    Math.max(DELETE_TO_EDGE, Math.min(at, length - DELETE_SIZE - DELETE_TO_EDGE));
  // A frame whose top is at 100 gives 48, and the button goes above. A top at 50 gives -2, so the
  // button goes 12 below the frame's bottom instead, and `within` may still pull it back over the
  // text.
  const above = minY - DELETE_TO_FRAME - DELETE_SIZE;
  return {
    x: within(width, (minX + maxX - DELETE_SIZE) / 2),
    y: within(height, above >= DELETE_TO_EDGE ? above : maxY + DELETE_TO_FRAME),
  };
}

function DeleteButton({ place, disabled, onPress }: { place: Point; disabled?: boolean; onPress(): void }) {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={t("photoEdit.textDelete")}
      disabled={disabled}
      hitSlop={8}
      onPress={onPress}
      style={[styles.delete, { left: place.x, top: place.y }]}
    >
      <IconTrash size={20} color={EDITOR_COLORS.content} />
    </Pressable>
  );
}

/**
 * The frame and the hint take no pointer events, so touches on them reach the stage.
 */
const styles = StyleSheet.create({
  selection: {
    position: "absolute",
    transformOrigin: "0 0",
    borderWidth: 1.5,
    borderColor: "rgba(255,255,255,0.9)",
    pointerEvents: "none",
  },
  handle: {
    position: "absolute",
    right: -10,
    bottom: -10,
    width: 18,
    height: 18,
    borderRadius: 9,
    borderWidth: 3,
    borderColor: EDITOR_COLORS.content,
    backgroundColor: EDITOR_COLORS.accent,
  },
  hint: {
    position: "absolute",
    left: 0,
    right: 0,
    bottom: 12,
    color: EDITOR_COLORS.dimContent,
    fontSize: 14,
    textAlign: "center",
    pointerEvents: "none",
  },
  delete: {
    position: "absolute",
    width: DELETE_SIZE,
    height: DELETE_SIZE,
    borderRadius: DELETE_SIZE / 2,
    borderWidth: 1,
    borderColor: EDITOR_COLORS.hairline,
    alignItems: "center",
    justifyContent: "center",
    backgroundColor: "rgba(0,0,0,0.6)",
  },
});
