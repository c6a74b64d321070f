/*
 * Turns the touch of one finger into a stroke of ink. startStroke either refuses a touch or
 * returns the handlers that follow it, which carry each position through the inverse matrix into
 * the document's coordinates and lengthen the stroke. Until the touch completes, the stroke exists
 * only here, as `live` for PhotoStack to draw, and then it goes to onStroke.
 */
import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import type { PhotoEditLimits } from "../../../uikit/device/capabilities";
import type { InkLayer } from "../document/editDoc";
import { apply, contains, type Point } from "../document/geometry";
import { LimitHint, useLimitHint } from "../stage/LimitHint";
import { PhotoStack } from "../stage/PhotoStack";
import { Stage, type StageProps, useFrameLayout } from "../stage/Stage";
import type { Touch } from "../stage/useTouch";
import {
  type Brush,
  canAddEraser,
  canAddLayer,
  extendLayer,
  minPointDistance,
  startLayer,
} from "./inkLayers";

interface DrawStageProps extends StageProps {
  brush: Brush;
  limits: PhotoEditLimits;
  onStroke(layer: InkLayer): void;
}

export function DrawStage({ brush, limits, disabled, onStroke, ...photo }: DrawStageProps) {
  const { size, layout, onLayout } = useFrameLayout(photo.doc);
  const [live, setLive] = useState<InkLayer | null>(null);
  const hint = useLimitHint();
  const { scale, inverse, frame } = layout;

  function startStroke(at: Point): Touch | undefined {
    // A scale of 0 means that there is no usable layout yet, so a position could not be converted.
    if (disabled || scale === 0 || !contains(frame, at)) return undefined;
    const isEraser = brush.tool === "eraser";
    // Erasers are checked against a rule of their own, and only the refusal of other brushes shows
    // the hint.
    if (!(isEraser ? canAddEraser : canAddLayer)(photo.doc, limits)) {
      if (!isEraser) hint.show(t("photoEdit.limitLayers"));
      return undefined;
    }

    // The handlers belong to the render in which the touch began and would see an old `live`, so
    // they share this variable and use the state only for drawing.
    let stroke: InkLayer | null = startLayer(brush, scale, apply(inverse, at));
    setLive(stroke);
    return {
      onChange(fingers) {
        // A second finger cancels the stroke for good.
        const [finger, second] = fingers.values();
        stroke =
          stroke && finger && !second
            ? extendLayer(stroke, apply(inverse, finger), minPointDistance(scale))
            : null;
        setLive(stroke);
      },
      onEnd(isCompleted) {
        setLive(null);
        // A cancelled touch, or a stroke already dropped, leaves nothing behind.
        if (stroke && isCompleted) onStroke(stroke);
      },
    };
  }

  return (
    <Stage testID="draw-stage" onLayout={onLayout} onTouch={startStroke}>
      {scale > 0 && <PhotoStack {...photo} layout={layout} size={size} live={disabled ? null : live} />}
      <LimitHint text={hint.text} />
    </Stage>
  );
}
