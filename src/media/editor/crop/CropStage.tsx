/*
 * Shows the tilted photo with a frame over it that a finger can move or resize. A touch is matched
 * to a part of the frame, and its travel on the screen is divided by the stage's scale before it
 * changes the crop. The photo is painted from a picture that was flattened beforehand, and the
 * frame has a canvas of its own, so dragging the frame does not flatten the photo again.
 */
import { useMemo, useState } from "react";
import { PixelRatio, StyleSheet } from "../../../foundation/trackedToolkit";
import { CanvasView } from "../../../platform/canvasView";
import { useLayoutSize } from "../../../uikit/heroes/useLayoutSize";
import { EDITOR_COLORS } from "../controls/editorColors";
import { createDoc } from "../document/editDoc";
import { cornersOf, type Point, type Rect, radians, rectOfSize, type Size } from "../document/geometry";
import { renderStack } from "../document/renderStack";
import type { GestureCallbacks } from "../document/session";
import { type Canvas, clipTo, fillDisc } from "../ink/raster";
import { Stage, type StageProps } from "../stage/Stage";
import { createStackPainter } from "../stage/stackPainter";
import { useReleased } from "../stage/useReleased";
import { followTravel, type Touch } from "../stage/useTouch";
import { usePhotoEditFonts } from "../text/fontLoader";
import { baseSize, moveCrop, withCrop } from "./crop";
import { stageLayout } from "./layouts";
import { hitCrop, MIN_CROP, resizeCrop } from "./resizeCrop";

/**
 * Kept free on both sides, which is why the room for the photo is the stage's longer side less
 * twice this.
 */
const STAGE_MARGIN = 24;
/** How far from an edge of the frame a finger still takes it, in points. */
const SLOP = 24;
/** The smallest side of the frame on the screen. */
const MIN_CROP_DP = 64;

/** The whole photo, with the crop's frame over it. */
export function CropStage({ disabled, onBegin, onUpdate, onEnd, ...photo }: StageProps & GestureCallbacks) {
  const { width, height, onLayout } = useLayoutSize();
  const [isDragging, setDragging] = useState(false);
  const { scale, crop: frame } = stageLayout(photo.doc, { width, height }, STAGE_MARGIN);

  // Returning undefined declines the touch, and this happens before `onBegin`, so an edit is never
  // begun for a touch that takes nothing. The handle is settled here once and stays the same for
  // the whole drag, even when the finger crosses another edge.
  function takeFrame(at: Point): Touch | undefined {
    const handle = hitCrop(frame, at.x, at.y, SLOP);
    if (disabled || scale === 0 || handle === null) return undefined;
    // The limit in points is turned into units of the photo: at a scale of 0.25, 64 points are 256
    // units. When the photo is shown enlarged that figure gets small, and `MIN_CROP` takes over as
    // the lower bound.
    const minSide = Math.max(MIN_CROP, MIN_CROP_DP / scale);
    setDragging(true);
    onBegin();
    return {
      onChange: followTravel(at, (dx, dy) =>
        onUpdate((start) =>
          handle === "move"
            ? moveCrop(start, dx / scale, dy / scale)
            : resizeCrop(start, handle, dx / scale, dy / scale, minSide),
        ),
      ),
      onEnd() {
        setDragging(false);
        onEnd();
      },
    };
  }

  return (
    <Stage testID="crop-stage" onLayout={onLayout} onTouch={takeFrame}>
      {scale > 0 && (
        <>
          <TiltedPhoto {...photo} scale={scale} room={Math.max(width, height) - 2 * STAGE_MARGIN} />
          <CanvasView
            style={StyleSheet.absoluteFill}
            deps={[frame.x, frame.y, frame.w, frame.h, isDragging]}
            draw={(canvas, size) => drawFrame(canvas, size, frame, isDragging)}
          />
        </>
      )}
    </Stage>
  );
}

/**
 * The dial turns the photo with every move, so photo, ink and texts are flattened once, upright, and that
 * picture is turned. Its longer side is `room`, the most that any tilt can show of it.
 */
function TiltedPhoto({ image, blur, doc, scale, room }: StageProps & { scale: number; room: number }) {
  const { source, layers, objects } = doc;
  const { quarterTurns, flipH, straighten } = doc.crop;
  const fonts = usePhotoEditFonts(({ status }) => status);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a text is drawn anew when its font has arrived.
  const flat = useMemo(() => {
    // The tilt is left out on purpose. It is therefore no dependency of the picture, and turning
    // the dial only repeats `draw`.
    const upright = withCrop(createDoc(source.width, source.height), { quarterTurns, flipH });
    const { w, h } = baseSize(upright);
    // Fits the longer side to `room`: a photo of 3000 by 2000 in a room of 600 gets a scale of 0.2
    // and a picture of 600 by 400.
    const flatScale = room / Math.max(w, h);
    const size = { width: w * flatScale, height: h * flatScale };
    const { matrix } = stageLayout(upright, size, 0);
    const painter = createStackPainter({ image, blur, source, matrix, size, pixelRatio: PixelRatio.get() });
    const picture = painter.flatten(renderStack({ layers, objects }));
    // The painter serves for this one picture, so it is released as soon as the flattening is
    // done.
    painter.release();
    return { ...picture, size, scale: flatScale };
  }, [image, blur, source, layers, objects, quarterTurns, flipH, room, fonts]);
  useReleased(flat);

  // The transforms act on the picture from the last to the first: its centre is moved to the
  // origin, it is scaled, tilted, and put in the middle of the stage. The scale is relative to the
  // flattened one, so a stage scale of 0.15 over 0.2 draws it at 0.75.
  function draw(canvas: Canvas, { width, height }: Size) {
    canvas.translate(width / 2, height / 2);
    canvas.rotate(radians(straighten));
    canvas.scale(scale / flat.scale, scale / flat.scale);
    canvas.translate(-flat.size.width / 2, -flat.size.height / 2);
    // Set after the transforms, so the clipping edge tilts together with the photo.
    clipTo(canvas, rectOfSize(flat.size));
    flat.paint(canvas);
  }

  return (
    <CanvasView
      testID="photo-sheet"
      style={StyleSheet.absoluteFill}
      deps={[flat, scale, straighten]}
      draw={draw}
    />
  );
}

/**
 * Dims the whole stage and then clears a hole for the crop. This works only because the photo is
 * on another canvas below; on a shared one the clearing would erase it.
 */
function drawFrame(canvas: Canvas, { width, height }: Size, frame: Rect, withGuides: boolean): void {
  const { x, y, w, h } = frame;
  canvas.fillStyle = "rgba(0,0,0,0.6)";
  canvas.fillRect(0, 0, width, height);
  canvas.clearRect(x, y, w, h);

  canvas.fillStyle = "rgba(255,255,255,0.5)";
  // The guides are one point wide and shifted by half of that to be centred on the thirds. A frame
  // at x = 24 with a width of 300 has them at 124 and 224.
  for (const third of withGuides ? [1 / 3, 2 / 3] : []) {
    canvas.fillRect(x + w * third - 0.5, y, 1, h);
    canvas.fillRect(x, y + h * third - 0.5, w, 1);
  }

  canvas.strokeStyle = EDITOR_COLORS.content;
  canvas.lineWidth = 1.5;
  canvas.strokeRect(x, y, w, h);
  for (const corner of cornersOf(frame)) fillDisc(canvas, corner, 6, EDITOR_COLORS.content);
}
