/*
 * Shows a picture that can be dragged and pinched beneath a dark mask with a round hole. A
 * transparent-looking order of layers matters: picture, mask, then the surface that takes the
 * gestures. Each gesture yields a transform that is clamped against the image and the circle, and
 * the parent reads the clamped result through the ref. The circle's diameter comes from one
 * function for both the mask and the clamping, so what is seen and what is cut agree.
 */
import { memo, type RefAttributes, useImperativeHandle, useRef, useState } from "react";
import { Image, StyleSheet, View } from "../../foundation/trackedToolkit";
import { type PanPinch, PanPinchSurface } from "../../platform/panPinch";
import { Circle, Path, Svg } from "../../platform/svg";
import type { Framing } from "./avatarImages";
import {
  baseScale,
  type CropTransform,
  clampTransform,
  IDENTITY_TRANSFORM,
  type ImageSize,
} from "./cropGeometry";

export interface CropStageHandle {
  framing(): Framing;
}

interface StageSize {
  width: number;
  height: number;
}

interface CropStageProps extends StageSize, RefAttributes<CropStageHandle> {
  uri: string;
  image: ImageSize;
}

const CIRCLE_SHARE = 0.72;

/**
 * The shorter side decides: a stage of 400 by 600 gives 400 * 0.72 = 288.
 */
const diameterIn = ({ width, height }: StageSize) => Math.min(width, height) * CIRCLE_SHARE;

/** A picture that is moved and zoomed under a round window. */
export function CropStage({ ref, uri, image, width, height }: CropStageProps) {
  const circleDiameter = diameterIn({ width, height });
  const { transform, isMoving, handlers } = useCropGestures(image, circleDiameter);
  // Renewed on each render, so the parent gets the transform that was last rendered, together with
  // the diameter and image size it was measured against.
  useImperativeHandle(ref, () => ({ framing: () => ({ transform, circleDiameter, image }) }));

  const base = baseScale(image, circleDiameter);
  // The box is the image at its base scale, centred on the stage. The moves are listed before the
  // scale, so tx and ty are in screen units and do not grow with the zoom.
  const box = {
    width: image.w * base,
    height: image.h * base,
    left: (width - image.w * base) / 2,
    top: (height - image.h * base) / 2,
    transform: [{ translateX: transform.tx }, { translateY: transform.ty }, { scale: transform.scale }],
  };
  return (
    <>
      <View style={[styles.picture, box, isMoving && styles.moving]}>
        <Picture uri={uri} />
      </View>
      <Mask width={width} height={height} />
      <PanPinchSurface testID="crop-surface" {...handlers} />
    </>
  );
}

function useCropGestures(image: ImageSize, circleDiameter: number) {
  const [stored, setStored] = useState(IDENTITY_TRANSFORM);
  const [isMoving, setMoving] = useState(false);
  // Several events may come before the next render, and each builds on the one before.
  const latest = useRef(stored);
  const atStart = useRef(stored);
  const clamped = (wanted: CropTransform) =>
    clampTransform({ ...wanted, imageW: image.w, imageH: image.h, circleDiameter });

  const handlers = {
    onStart() {
      // Clamped again because the stage or image size may have changed since the last gesture; the
      // new one should start from what is on screen.
      atStart.current = clamped(latest.current);
      setMoving(true);
    },
    onUpdate(gesture: PanPinch) {
      const { scale, tx, ty } = atStart.current;
      // Gesture values count from the start of the gesture, so they are applied to atStart and not
      // to the last update. From a scale of 2, updates of 1.2 and then 1.5 give 2.4 and then 3,
      // before clamping.
      latest.current = clamped({
        scale: scale * gesture.scale,
        tx: tx + gesture.translationX,
        ty: ty + gesture.translationY,
      });
      setStored(latest.current);
    },
    onEnd: () => setMoving(false),
  };
  // The stage may have changed its size since the last gesture.
  return { transform: clamped(stored), isMoving, handlers };
}

/**
 * Gestures change only the style of the view around it, so with the same uri memo spares the image
 * a render on each update.
 */
const Picture = memo(function Picture({ uri }: { uri: string }) {
  return <Image aria-hidden source={{ uri }} style={StyleSheet.absoluteFill} />;
});

const Mask = memo(function Mask({ width, height }: StageSize) {
  const r = diameterIn({ width, height }) / 2;
  // The circle is drawn as two half arcs, since an SVG arc that ends where it starts draws
  // nothing. With r = 100 the first goes 200 to the right and the second 200 back.
  const half = (direction: number) => `a${r} ${r} 0 1 0 ${2 * r * direction} 0`;
  // The rectangle and the circle form one path, and the even-odd rule leaves the circle unfilled.
  const outline = `M0 0H${width}V${height}H0Z M${width / 2 - r} ${height / 2}${half(1)}${half(-1)}Z`;
  return (
    <View aria-hidden style={[StyleSheet.absoluteFill, styles.mask]}>
      <Svg width={width} height={height}>
        <Path d={outline} fillRule="evenodd" fill="#000" fillOpacity={0.72} />
        <Circle
          cx={width / 2}
          cy={height / 2}
          r={r}
          fill="none"
          stroke="#fff"
          strokeOpacity={0.9}
          strokeWidth={2}
        />
      </Svg>
    </View>
  );
});

const styles = StyleSheet.create({
  picture: { position: "absolute" },
  // Under the finger the picture is moved as it was last painted; at rest it is painted sharp again.
  moving: { willChange: "transform" },
  mask: { pointerEvents: "none" },
});
