/*
 * Holds the state of one opening of the editor and turns the events of its controls into changes
 * of that state. Document changes go through changeSession, which hands the session to a function
 * from document/session and stores the result, while the tab, brush, selection and draft are set
 * directly and so add nothing to the undo history. Typed text stays in `draft`, outside the
 * document, until finishEditing commits it. A slide runs from beginSlide through changeTool to
 * endSlide, and slidingId is what makes changeTool extend the open gesture instead of adding a
 * step.
 */
import { create } from "../../platform/store";
import type { PhotoEditLimits } from "../../uikit/device/capabilities";
import type { DocChange, EditDoc, InkLayer, TextObject, TextTool } from "./document/editDoc";
import type { Point } from "./document/geometry";
import {
  applyStep,
  beginGesture,
  type EditSession,
  endGesture,
  initSession,
  redoSession,
  sessionDoc,
  undoSession,
  updateGesture,
} from "./document/session";
import { addLayer, type Brush, DEFAULT_BRUSH } from "./ink/inkLayers";
import { boxOf } from "./text/drawText";
import { ensureFont } from "./text/fontLoader";
import { fittedInto } from "./text/objectGeometry";
import {
  applyTool,
  clampText,
  commitText,
  createTextObject,
  DEFAULT_TEXT_TOOL,
  isBlankText,
  objectById,
  removeObject,
  toolOf,
  updateObject,
} from "./text/textObjects";

export const EDITOR_TABS = ["crop", "text", "draw"] as const;

export type EditorTab = (typeof EDITOR_TABS)[number];

export interface EditorState {
  session: EditSession;
  limits: PhotoEditLimits;
  tab: EditorTab;
  brush: Brush;
  /** What the next new text takes. */
  textTool: TextTool;
  /** May outlive its object, after an undo; `selectedObject` knows. */
  selectedId: string | null;
  /** The text that is being typed, which enters the document when the typing ends. */
  draft: TextObject | null;
  /** The object under a running slide of the size or the hue. */
  slidingId: string | null;
  exporting: boolean;
}

export type EditorStore = ReturnType<typeof createEditorStore>;

export const shownDoc = ({ session }: EditorState) => sessionDoc(session);

export const selectedObject = (state: EditorState) => objectById(shownDoc(state), state.selectedId);

/**
 * The draft comes before the selection, and the selection before the defaults, so the toolbar
 * shows the style of whatever changeTool would alter next.
 */
export const shownTool = (state: EditorState) =>
  toolOf(state.draft ?? selectedObject(state) ?? state.textTool);

export const isLocked = ({ exporting, draft }: EditorState) => exporting || draft !== null;

/** The state of one opening of the editor, and all that its controls can do to it. */
export function createEditorStore(doc: EditDoc, limits: PhotoEditLimits) {
  const state = create<EditorState>()(() => ({
    session: initSession(doc),
    limits,
    tab: "crop",
    brush: DEFAULT_BRUSH,
    textTool: DEFAULT_TEXT_TOOL,
    selectedId: null,
    draft: null,
    slidingId: null,
    exporting: false,
  }));
  const { getState: get, setState: set } = state;

  // What is exported has to be what the screen shows.
  function changeSession(change: (session: EditSession) => EditSession): void {
    // A change that comes during an export is dropped, not queued, and that covers undo, redo and
    // gestures as well as steps. The session is read at the moment of the call, so successive
    // changes build on each other.
    if (!get().exporting) set({ session: change(get().session) });
  }

  const step = (change: DocChange) => changeSession((session) => applyStep(session, change));
  const begin = () => changeSession(beginGesture);
  const update = (change: DocChange) => changeSession((session) => updateGesture(session, change));
  const end = () => changeSession(endGesture);

  // Without a draft this does nothing, so a second call, such as one from switchTab after the
  // overlay has already finished, commits nothing twice.
  function finishEditing(): void {
    const { draft } = get();
    if (!draft) return;
    // editObject makes a draft from an object of the document, under the same id, so an unknown id
    // means new text. Only new text goes through fittedInto; an edited one is committed with the
    // placing it has.
    const isNew = !objectById(shownDoc(get()), draft.id);
    step((present) => commitText(present, isNew ? fittedInto(present, draft, boxOf(draft)) : draft, limits));
    // Text that is not blank stays selected, so the next tool change goes to it.
    set({ draft: null, selectedId: isBlankText(draft.text) ? null : draft.id });
  }

  // The patch is stored for the next new text in every case, and then goes to at most one text:
  // the draft, the one under a slide, or the selected one.
  function changeTool(patch: Partial<TextTool>): void {
    const { textTool, draft, slidingId, selectedId } = get();
    const restyle =
      (id: string): DocChange =>
      (present) =>
        updateObject(present, id, (object) => applyTool(object, patch));
    set({ textTool: { ...textTool, ...patch } });
    // The font is requested without waiting for it, so the style changes at once.
    if (patch.font !== undefined) void ensureFont(patch.font);
    // The draft is tested first because it is not in the document yet, and a step would not reach
    // what is being typed. During a slide, a patch of the size or colour updates the open gesture,
    // and any other patch is a step of its own.
    if (draft) set({ draft: applyTool(draft, patch) });
    else if (slidingId !== null && (patch.size !== undefined || patch.color !== undefined))
      update(restyle(slidingId));
    else if (selectedId !== null) step(restyle(selectedId));
  }

  return {
    state,
    step,
    begin,
    update,
    end,
    finishEditing,
    changeTool,
    undo: () => changeSession(undoSession),
    redo: () => changeSession(redoSession),
    setBrush: (brush: Brush) => set({ brush }),
    addStroke: (layer: InkLayer) => step((present) => addLayer(present, layer, limits)),
    select: (selectedId: string | null) => set({ selectedId }),

    switchTab(tab: EditorTab): void {
      // This has to come before the selection is cleared, because finishEditing selects the text
      // that it commits. In the other order that text would still be selected on the new tab.
      finishEditing();
      set({ selectedId: null, tab });
    },

    // With a text selected, a tap beside it only drops the selection, and it takes another tap to
    // start a new text. An id whose object is gone counts as no selection.
    tapEmpty(point: Point, rotation: number): void {
      if (selectedObject(get())) set({ selectedId: null });
      else set({ draft: createTextObject(shownDoc(get()), get().textTool, point, rotation) });
    },

    editObject(id: string): void {
      const draft = objectById(shownDoc(get()), id);
      if (draft) set({ selectedId: id, draft });
    },

    typeText(text: string): void {
      const { draft } = get();
      // The draft is replaced, not changed in place, because after editObject it may be the very
      // object that the document holds.
      if (draft) set({ draft: { ...draft, text: clampText(text) } });
    },

    deleteObject(id: string): void {
      step((present) => removeObject(present, id));
      set({ selectedId: null });
    },

    /** A whole slide over a selected object is one undo step; a draft just follows the slider. */
    beginSlide(): void {
      const selected = selectedObject(get());
      if (get().draft || !selected) return;
      // The id is fixed for the whole slide, so its updates keep going to the object on which it
      // began.
      set({ slidingId: selected.id });
      begin();
    },

    endSlide(): void {
      // beginSlide opens no gesture over a draft or without a selection, and the matching end must
      // then not close one.
      if (get().slidingId === null) return;
      set({ slidingId: null });
      end();
    },
  };
}
