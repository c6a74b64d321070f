/*
 * Drives the editor store as a user would, by taps, typing, slides and tab switches, and reads the
 * outcome from its state. The cases follow a text from draft to document: when it becomes an undo
 * step, what stays selected, which tool settings it takes and how it is scaled to fit the photo.
 */
import { expect, it } from "vitest";
import { sampleText } from "../../../tests/support/sampleEdits";
import { createDoc } from "./document/editDoc";
import { createEditorStore, type EditorStore, shownDoc, shownTool } from "./editorStore";
import { boxOf } from "./text/drawText";
import { objectLocalScale } from "./text/objectGeometry";

function withCaption(maxObjects = 2) {
  const editor = createEditorStore(
    { ...createDoc(500, 500), objects: [sampleText({ id: "o3" })] },
    { maxLayers: 9, maxObjects },
  );
  const state = editor.state.getState;
  return {
    editor,
    state,
    // These are functions because the state moves on: each call reads the store afresh, where a
    // stored value would go stale.
    objects: () => shownDoc(state()).objects,
    steps: () => state().session.history.past.length,
  };
}

const LONG = "A caption that is as long as a line can be";

const startNew = (editor: EditorStore) => editor.tapEmpty({ x: 1, y: 1 }, 0);
const openOld = (editor: EditorStore) => editor.editObject("o3");

// After the label and the opening action come the typed text, the texts that remain, the number of
// undo steps and the selected id. A new text beside o3 is expected to become o4. Emptying an old
// text removes it and costs a step, while a blank new one leaves no trace.
it.each([
  ["a new text", startNew, "New", ["Text", "New"], 1, "o4"],
  ["a new blank one", startNew, " \n", ["Text"], 0, null],
  ["an unchanged one", openOld, "Text", ["Text"], 0, "o3"],
  ["a changed one", openOld, "Other", ["Other"], 1, "o3"],
  ["an emptied one", openOld, "", [], 1, null],
])("commits %s", (_, open, typed, texts, stepCount, selectedId) => {
  const { editor, state, objects, steps } = withCaption();
  open(editor);
  editor.typeText(typed);
  editor.finishEditing();

  expect([objects().map(({ text }) => text), steps(), state().selectedId]).toEqual([
    texts,
    stepCount,
    selectedId,
  ]);
});

// The sample text fills the limit of 1 by itself, so the count must hold even when a tab switch
// follows the typing.
it("adds no text beyond the limit", () => {
  const { editor, objects } = withCaption(1);
  startNew(editor);
  editor.typeText("New");
  editor.switchTab("draw");
  expect(objects()).toHaveLength(1);
});

it("makes one step of a slide over the selected text, and none of a choice that changes nothing", () => {
  const { editor, objects, steps } = withCaption();
  editor.select("o3");
  editor.beginSlide();
  // Three sizes within one slide leave only the last, 70, and a single step. The style chosen
  // afterwards must not add a second one.
  for (const size of [50, 60, 70]) editor.changeTool({ size });
  editor.endSlide();
  editor.changeTool({ style: "plain" });

  expect([objects()[0]?.size, steps()]).toEqual([70, 1]);
});

it("lets a draft follow the toolbar without a step, and the next text take the last choices", () => {
  const { editor, state, objects, steps } = withCaption();
  openOld(editor);
  editor.beginSlide();
  editor.changeTool({ color: "#123456" });
  editor.endSlide();
  // While the draft is open the tool shows the new colour, but the document keeps the old one, and
  // the end of the slide records nothing.
  expect([shownTool(state()).color, objects()[0]?.color, steps()]).toEqual(["#123456", "#FFFFFF", 0]);

  editor.switchTab("text");
  startNew(editor);
  // After the tab switch the old text carries the colour, and the new draft starts out with it.
  expect([objects()[0]?.color, state().draft?.color]).toEqual(["#123456", "#123456"]);
});

it.each([
  ["keeps the size of a short text", "Hello", [500, 1000], true],
  ["fits a long one into a tall photo", LONG, [500, 1000], false],
  ["keeps the size of a long one on a wide photo", LONG, [1000, 500], true],
] as const)("%s", (_, text, [width, height], keepsSize) => {
  const editor = createEditorStore(createDoc(width, height), { maxLayers: 9, maxObjects: 9 });
  startNew(editor);
  editor.typeText(text);
  editor.finishEditing();
  const { source, objects } = shownDoc(editor.state.getState());
  const [caption] = objects;
  // A scale of exactly 1 means that the text was not shrunk. The same long line is scaled on a
  // photo 500 wide but not on one 1000 wide.
  expect(caption?.transform.scale === 1).toBe(keepsSize);
  // The box is measured in the text's own units, so it is scaled to source pixels before the
  // comparison; 0.01 leaves room for rounding.
  expect(caption && objectLocalScale(source, caption) * boxOf(caption).w).toBeLessThanOrEqual(width + 0.01);
});
