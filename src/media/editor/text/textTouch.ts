import type { FrameLayout } from "../crop/layouts";
import type { EditDoc, TextObject } from "../document/editDoc";
import { apply, contains, distance, type Point } from "../document/geometry";
import type { GestureCallbacks } from "../document/session";
import type { Touch } from "../stage/useTouch";
import { boxOf } from "./drawText";
import { focalPoint, followFingers, NO_TRACK } from "./fingerTrack";
import {
  type GestureDelta,
  handleGesture,
  hitObject,
  objectHandle,
  transformObject,
  uprightRotation,
} from "./objectGeometry";
import { objectById, updateObject } from "./textObjects";

// All four are in points.
/** Around an object's box. */
const SLOP = 12;
const HANDLE_SLOP = 24;
const DRAG_AFTER = 6;
const TAP_UP_TO = 10;

export interface TextCallbacks extends GestureCallbacks {
  /** The point is in source pixels, and a text with this rotation stands upright on the screen. */
  onTapEmpty(point: Point, rotation: number): void;
  onTapObject(id: string): void;
  onSelect(id: string | null): void;
}

/** The stage as the first finger found it. */
export interface TextScene extends TextCallbacks {
  doc: EditDoc;
  layout: FrameLayout;
  selected: TextObject | null;
}

interface Grip {
  object: TextObject;
  mode: "move" | "handle";
  from: Point;
}

/** One touch on the text stage: a tap, or a drag, pinch and turn of one object, which is one undo step. */
export function beginTextTouch(scene: TextScene, at: Point): Touch {
  let grip = gripAt(scene, at);
  let track = NO_TRACK;
  let isTap = true;
  let hasBegun = false;

  function report(held: Grip): void {
    if (!hasBegun) {
      hasBegun = true;
      scene.onSelect(held.object.id);
      scene.onBegin();
    }
    const delta = held.mode === "handle" ? handleDelta(scene, held, track.delta) : track.delta;
    scene.onUpdate((start) =>
      updateObject(start, held.object.id, (object) => ({
        ...object,
        transform: transformObject(object.transform, delta, scene.layout.matrix),
      })),
    );
  }

  return {
    onChange(fingers) {
      track = followFingers(track, fingers);
      const { dx, dy, scaleBy, rotateBy } = track.delta;
      const travel = Math.hypot(dx, dy);
      const focus = focalPoint(fingers);
      isTap &&= !focus && travel <= TAP_UP_TO;

      const isPinching = scaleBy !== 1 || rotateBy !== 0;
      // Two fingers rarely fit on a small text, so beside it they still take the selected one.
      if (focus && isPinching)
        grip ??=
          gripAt(scene, focus) ??
          (scene.selected ? { object: scene.selected, mode: "move", from: focus } : undefined);
      if (grip && (hasBegun || travel >= DRAG_AFTER || (isPinching && grip.mode === "move"))) report(grip);
    },
    onEnd(isCompleted) {
      if (hasBegun) scene.onEnd();
      else if (isTap && isCompleted) tap(scene, at, grip);
    },
  };
}

function gripAt({ doc, layout, selected }: TextScene, from: Point): Grip | undefined {
  if (
    selected &&
    distance(from, objectHandle(doc.source, selected, boxOf(selected), layout.matrix)) <= HANDLE_SLOP
  ) {
    return { object: selected, mode: "handle", from };
  }
  const object = objectById(doc, hitObject(doc.source, doc.objects, boxOf, layout.matrix, from, SLOP));
  return object ? { object, mode: "move", from } : undefined;
}

function handleDelta(
  { layout }: TextScene,
  { object: { transform }, from }: Grip,
  { dx, dy }: GestureDelta,
): GestureDelta {
  const center = apply(layout.matrix, { x: transform.cx, y: transform.cy });
  return { dx: 0, dy: 0, ...handleGesture(center, from, { x: from.x + dx, y: from.y + dy }) };
}

function tap(scene: TextScene, at: Point, grip: Grip | undefined): void {
  const { frame, inverse, matrix } = scene.layout;
  if (grip?.mode === "handle") return;
  if (grip) scene.onTapObject(grip.object.id);
  else if (contains(frame, at)) scene.onTapEmpty(apply(inverse, at), uprightRotation(matrix));
  else scene.onSelect(null);
}
