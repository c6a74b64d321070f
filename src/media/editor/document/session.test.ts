/*
 * Runs the session through real crop operations and checks what lands in the undo history. Several
 * expectations use toBe, since an ignored action must hand back the same object and not just an
 * equal one.
 */
import { expect, it } from "vitest";
import { applyAspect, moveCrop, resetCrop, rotateQuarter, setStraighten, withCrop } from "../crop/crop";
import { createDoc, type DocChange } from "./editDoc";
import {
  applyStep,
  beginGesture,
  canRedo,
  canUndo,
  type EditSession,
  endGesture,
  initSession,
  redoSession,
  sessionDoc,
  undoSession,
  updateGesture,
} from "./session";

const doc = createDoc(400, 300);
const tilt =
  (degrees: number): DocChange =>
  (start) =>
    setStraighten(start, degrees);

/**
 * Plays a whole gesture: begin, the updates in order, end. Without changes it is a touch that
 * never moves.
 */
function gesture(session: EditSession, ...changes: DocChange[]): EditSession {
  return endGesture(changes.reduce(updateGesture, beginGesture(session)));
}

it("makes one step of a gesture, each of whose updates starts from its beginning", () => {
  const session = gesture(initSession(doc), tilt(40), tilt(5));

  // The expected crop comes from tilting the untouched document by 5, so anything left over from
  // the 40 would fail here.
  expect(sessionDoc(session)).toEqual(setStraighten(doc, 5));
  expect(session.history.past).toEqual([doc]);
  expect(sessionDoc(redoSession(undoSession(session)))).toBe(sessionDoc(session));
});

it.each<[string, (session: EditSession) => EditSession]>([
  ["a touch without a move", (session) => gesture(session)],
  [
    "a drag that ends where it began",
    (session) =>
      gesture(
        session,
        (start) => moveCrop(start, 9, 9),
        (start) => moveCrop(start, 0, 0),
      ),
  ],
  ["a dial that returns to its angle", (session) => gesture(session, tilt(30), tilt(17))],
  [
    "the lock that is set already",
    (session) => applyStep(session, (present) => applyAspect(present, "free")),
  ],
  ["an update outside a gesture", (session) => endGesture(updateGesture(session, resetCrop))],
])("adds no step and keeps the redo for %s", (_, act) => {
  // The angle starts at 17 so that the dial case can return to it, and the undone quarter turn
  // leaves a redo that could be lost.
  const tilted = moveCrop(setStraighten(withCrop(doc, { w: 100, h: 90 }), 17), 31.7, 11.3);
  const undone = undoSession(applyStep(initSession(tilted), rotateQuarter));

  expect(act(undone).history).toBe(undone.history);
});

it("drops the redo at a new step, and the oldest of more than fifty", () => {
  let session = initSession(doc);
  // The history would hold the untouched document and tilts 1 to 50. The limit of 50 drops the
  // first, so undoing ends at 1.
  for (let degrees = 1; degrees <= 51; degrees++) session = applyStep(session, tilt(degrees));
  while (canUndo(session)) session = undoSession(session);

  expect(sessionDoc(session).crop.straighten).toBe(1);
  expect(canRedo(applyStep(session, rotateQuarter))).toBe(false);
});

it("lets an undo in the middle of a drag end that drag", () => {
  const dragging = updateGesture(beginGesture(applyStep(initSession(doc), rotateQuarter)), tilt(10));

  // The undo clears the start of the gesture, so the late update and the end find none running and
  // change nothing.
  expect(sessionDoc(endGesture(updateGesture(undoSession(dragging), tilt(20))))).toBe(doc);
});
