import { type CSSProperties, type PointerEvent, useState, type WheelEvent } from "react";

/** How far a gesture has come since its start. */
export interface PanPinch {
  translationX: number;
  translationY: number;
  scale: number;
}

interface PanPinchSurfaceProps {
  /** A gesture starts anew whenever a finger joins or leaves it. */
  onStart(): void;
  onUpdate(gesture: PanPinch): void;
  onEnd(): void;
  testID?: string;
}

interface Point {
  x: number;
  y: number;
}

/** One notch of a mouse wheel, about 100 pixels, zooms by a fifth. */
const WHEEL_ZOOM_PER_PX = 0.002;

const FILL: CSSProperties = {
  position: "absolute",
  inset: 0,
  touchAction: "none",
  userSelect: "none",
  cursor: "grab",
};

/** The middle of the first two fingers and the distance between them; a single finger has no distance. */
function gripOf(pointers: Map<number, Point>): Point & { spread: number } {
  const [a = { x: 0, y: 0 }, b = a] = pointers.values();
  return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2, spread: Math.max(1, Math.hypot(a.x - b.x, a.y - b.y)) };
}

/** Covers its parent and hears drags and pinches at the same time. A mouse wheel stands in for the pinch. */
export function PanPinchSurface({ onStart, onUpdate, onEnd, testID }: PanPinchSurfaceProps) {
  const [pointers] = useState(() => new Map<number, Point>());
  const [origin] = useState(() => gripOf(pointers));

  function regrip(): void {
    Object.assign(origin, gripOf(pointers));
    if (pointers.size > 0) onStart();
    else onEnd();
  }

  function down({ button, pointerId, clientX, clientY, currentTarget }: PointerEvent): void {
    if (button !== 0) return;
    currentTarget.setPointerCapture?.(pointerId);
    pointers.set(pointerId, { x: clientX, y: clientY });
    regrip();
  }

  function move({ pointerId, clientX, clientY }: PointerEvent): void {
    if (!pointers.has(pointerId)) return;
    pointers.set(pointerId, { x: clientX, y: clientY });
    const { x, y, spread } = gripOf(pointers);
    onUpdate({ translationX: x - origin.x, translationY: y - origin.y, scale: spread / origin.spread });
  }

  function up({ pointerId }: PointerEvent): void {
    if (pointers.delete(pointerId)) regrip();
  }

  function wheel({ deltaY }: WheelEvent): void {
    onStart();
    onUpdate({ translationX: 0, translationY: 0, scale: Math.exp(-deltaY * WHEEL_ZOOM_PER_PX) });
    regrip();
  }

  return (
    <div
      data-testid={testID}
      style={FILL}
      onPointerDown={down}
      onPointerMove={move}
      onPointerUp={up}
      onPointerCancel={up}
      onWheel={wheel}
    />
  );
}
