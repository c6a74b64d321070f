/*
 * Plays whole touches against a real editor store and checks where the caption ends up on the
 * stage, not in the document. The same expectations run for a plain view and for a turned, tilted
 * and mirrored one, so they hold only if the geometry carries every gesture correctly through the
 * view matrix. Each stage starts with a caption that was itself made by a tap, typed and finished.
 */
import { describe, expect, it } from "vitest";
import { flipCrop, rotateQuarter, setStraighten } from "../crop/crop";
import { drawStageLayout } from "../crop/layouts";
import { createDoc } from "../document/editDoc";
import { direction, distance, type Point, pointBetween } from "../document/geometry";
import { createEditorStore, selectedObject, shownDoc } from "../editorStore";
import { DEFAULT_LIMITS } from "../ink/inkLayers";
import { boxOf } from "./drawText";
import { objectCorners, objectFrameRect } from "./objectGeometry";
import { beginTextTouch } from "./textTouch";

type Place = [x: number, y: number];

const point = ([x, y]: Place): Point => ({ x, y });

describe.each([
  ["a plain view", createDoc(1000, 1000)],
  ["a turned, tilted and mirrored view", flipCrop(setStraighten(rotateQuarter(createDoc(1000, 1000)), 10))],
])("texts in %s", (_, doc) => {
  const layout = drawStageLayout(doc, { width: 400, height: 400 }, 16);

  /** A stage with one selected caption in its middle. */
  function stageWithCaption() {
    const editor = createEditorStore(doc, DEFAULT_LIMITS);
    const state = editor.state.getState;

    /** Each moment lists the fingers that are down. */
    function touch(...moments: Place[][]) {
      // Taken afresh for each touch and not updated while it runs, since a touch works from the
      // stage as its first finger found it.
      const scene = { layout, doc: shownDoc(state()), selected: selectedObject(state()) };
      const { begin: onBegin, update: onUpdate, end: onEnd, select: onSelect } = editor;
      const callbacks = {
        onBegin,
        onUpdate,
        onEnd,
        onSelect,
        onTapEmpty: editor.tapEmpty,
        onTapObject: editor.editObject,
      };
      const running = beginTextTouch({ ...scene, ...callbacks }, point(moments[0]![0]!));
      // A finger's id is its place in the list, so the first finger keeps id 0 when the second one
      // lifts.
      for (const places of moments) running.onChange(new Map(places.map((place, id) => [id, point(place)])));
      running.onEnd(true);
    }

    function onScreen() {
      const caption = shownDoc(state()).objects[0]!;
      const [topLeft, topRight, handle] = objectCorners(doc.source, caption, boxOf(caption), layout.matrix);
      const { x, y } = pointBetween(topLeft, handle);
      const degrees = (direction(topLeft, topRight) * 180) / Math.PI;
      // Adding 0 turns a rounded -0 into 0, which `toEqual` would otherwise tell apart.
      const pose = [x, y, degrees, caption.transform.scale].map((value) => Math.round(value * 100) / 100 + 0);
      // With the top edge running level from left to right, the bottom right corner must lie below
      // it. If it lies above, the text is mirrored.
      return { pose, handle, isMirrored: degrees === 0 && handle.y < topRight.y };
    }

    // The stage is still empty here, so this tap starts the caption in the middle of the view.
    touch([[200, 200]]);
    editor.typeText("Hello");
    editor.finishEditing();
    // Making the caption took one undo step itself, which is left out of the count.
    return { editor, state, touch, onScreen, steps: () => state().session.history.past.length - 1 };
  }

  it("a new one stands upright and unmirrored where the finger was, also in the export", () => {
    const { state, onScreen } = stageWithCaption();
    const caption = selectedObject(state())!;

    expect(onScreen()).toMatchObject({ pose: [200, 200, 0, 1], isMirrored: false });
    expect(objectFrameRect(doc, caption, boxOf(caption))).toMatchObject({
      x: expect.closeTo(0.5),
      rotation: expect.closeTo(0),
    });
  });

  // In the pinch, the fingers' middle goes from (60, 60) to (70, 60), their distance from 40 to 80
  // and their direction from 0 to 90 degrees. The remaining finger then adds 5 downwards, which
  // gives 210, 205, 90 and 2. In the last case the distance grows from 10 to 400, fortyfold, and
  // the scale stops at 8.
  it.each<[string, Place[][], number[], number]>([
    ["follows a finger", [[[200, 200]], [[220, 200]], [[230, 160]]], [230, 160, 0, 1], 1],
    ["stays when the finger began beside it", [[[50, 50]], [[120, 90]]], [200, 200, 0, 1], 0],
    [
      "is moved, doubled and turned by two fingers beside it, with no jump when one lifts",
      [
        [[40, 60]],
        [
          [40, 60],
          [80, 60],
        ],
        [
          [70, 20],
          [70, 100],
        ],
        [[70, 20]],
        [[70, 25]],
      ],
      [210, 205, 90, 2],
      1,
    ],
    [
      "grows no further than eightfold",
      [
        [
          [195, 200],
          [205, 200],
        ],
        [
          [0, 200],
          [400, 200],
        ],
      ],
      [200, 200, 0, 8],
      1,
    ],
  ])("the selected one %s", (_, moments, pose, steps) => {
    const stage = stageWithCaption();
    stage.touch(...moments);
    expect([stage.onScreen().pose, stage.steps(), stage.state().draft]).toEqual([pose, steps, null]);
  });

  // Dragging the handle only scales and turns, so the centre has to stay at (200, 200).
  it("the handle stays under the finger", () => {
    const { touch, onScreen } = stageWithCaption();
    const { x, y } = onScreen().handle;
    touch([[x, y]], [[180, 320]]);

    expect(distance(onScreen().handle, { x: 180, y: 320 })).toBeLessThan(0.01);
    expect(onScreen().pose.slice(0, 2)).toEqual([200, 200]);
  });

  it("a tap beside it first deselects and then starts another, and a tap on it opens it", () => {
    const { editor, state, touch } = stageWithCaption();
    touch([[50, 50]]);
    expect(state()).toMatchObject({ selectedId: null, draft: null });
    // A travel of 3 points is below the 6 that start a drag and within the 10 that a tap may have.
    touch([[50, 50]], [[53, 50]]);
    expect(state().draft).toMatchObject({ id: "o2", text: "" });
    // The second text is still blank, so finishing it leaves only the first one to be tapped.
    editor.finishEditing();
    touch([[200, 200]]);
    expect(state().draft).toMatchObject({ id: "o1", text: "Hello" });
  });
});
