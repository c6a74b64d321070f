import { isAtDesk } from "../../deskInput";
import { focusOnceShown } from "../focusOnceShown";
import { plainField, styledField } from "./fields";
import { carrySelection, type TextSelection } from "./selection";
import { createUndoHistory, historyCommandOf } from "./undoHistory";

export interface EditorEvents {
  onText(text: string): void;
  onSelection(selection: TextSelection): void;
  /** Asks for a `show`, which takes back a change that the owner has refused and adds styles held back. */
  onEdited(): void;
  /** Answers true when it has used the key up; otherwise the line breaks. */
  onEnter(): boolean;
}

export interface Editor {
  /** Makes the field show what the mirror holds, and keeps the selection in its place. */
  show(mirror: Element): void;
  focus(): void;
  select(selection: TextSelection): void;
  detach(): void;
}

/** Inputs that go on one another, letter by letter. */
const RUNS = /^(insert(Composition)?Text|deleteContent)/;

/** Keeps the text and the selection of a field whose content is drawn by somebody else. */
export function attachEditor(element: HTMLElement, events: EditorEvents): Editor {
  const field = element instanceof HTMLTextAreaElement ? plainField(element) : styledField(element);
  const isFocused = () => document.activeElement === element;
  let text = "";
  /** Outlives the focus, as on a phone; the page has one selection only, and takes it along. */
  let selection: TextSelection = { start: 0, end: 0 };
  /** Touching the content while an input method composes would break the word off. */
  let isComposing = false;
  const history = createUndoHistory();
  /** The owner has not yet shown what it made of the user's last change. */
  let awaitsOwner = false;

  function moveTo(next: TextSelection | undefined, reportsAlways = false): void {
    if (!next || (!reportsAlways && next.start === selection.start && next.end === selection.end)) return;
    selection = next;
    events.onSelection(next);
  }

  function readField(event?: Event): void {
    const typed = field.text();
    const caret = field.selection();
    const isChanged = typed !== text;
    text = typed;
    if (isChanged) {
      history.note(typed, event instanceof InputEvent ? RUNS.exec(event.inputType)?.[0] : undefined);
      awaitsOwner = true;
      events.onText(typed);
    } else if (caret && (caret.start !== selection.start || caret.end !== selection.end)) {
      history.endRun();
    }
    moveTo(caret, isChanged);
    if (isChanged) events.onEdited();
  }

  function select(next: TextSelection): void {
    const end = Math.max(0, Math.min(next.end, text.length));
    const inText = { start: Math.max(0, Math.min(next.start, end)), end };
    // Selecting in an editable element would focus it.
    if (isFocused()) field.select(inText);
    moveTo(inText);
  }

  /** On a phone, pressing a button leaves the keyboard up and the selection as it is. */
  function keepFocus(event: Event): void {
    const isButton = event.target instanceof Element && event.target.closest('button, [role="button"]');
    if (isButton && isFocused()) event.preventDefault();
  }

  /** Lines that come in one piece, as from dictation, the browser would put into blocks of their own. */
  function insertLines(event: Event): void {
    if (!(event instanceof InputEvent) || event.inputType !== "insertText" || !event.data?.includes("\n"))
      return;
    event.preventDefault();
    readField();
    const { start, end } = selection;
    selection = { start: end, end };
    events.onText(text.slice(0, start) + event.data + text.slice(end));
  }

  /** A soft keyboard has no Shift+Enter, so there the key stays with the field. */
  function offerEnter(event: Event): void {
    if (!(event instanceof KeyboardEvent) || event.key !== "Enter" || event.shiftKey || event.isComposing)
      return;
    if (isAtDesk() && events.onEnter()) event.preventDefault();
  }

  function stepThroughHistory(event: Event): void {
    const command = historyCommandOf(event);
    if (!command) return;
    event.preventDefault();
    const earlier = history[command]();
    if (earlier === undefined) return;
    awaitsOwner = true;
    events.onText(earlier);
  }

  /** An emptied field has sent its text, and undoing must not bring that back. */
  function noteOwnersText(isAnswer: boolean): void {
    if (isAnswer) history.amend(text);
    else if (text === "") history.clear();
    else history.note(text);
  }

  const attached = new AbortController();
  const listen = (target: EventTarget, name: string, listener: (event: Event) => void) =>
    target.addEventListener(name, listener, { signal: attached.signal });
  listen(element, "keydown", offerEnter);
  listen(element, "keydown", stepThroughHistory);
  listen(element, "beforeinput", stepThroughHistory);
  listen(element, "beforeinput", insertLines);
  // The page's one selection has been elsewhere, and the caret would come back at the start.
  listen(element, "focus", () => field.select(selection));
  listen(element, "input", readField);
  listen(element, "change", readField);
  listen(element, "compositionstart", () => {
    isComposing = true;
  });
  listen(element, "compositionend", () => {
    isComposing = false;
    readField();
    events.onEdited();
  });
  listen(document, "selectionchange", () => isFocused() && readField());
  listen(document, "mousedown", keepFocus);

  return {
    show(mirror) {
      const isAnswer = awaitsOwner;
      awaitsOwner = false;
      // Other text than what is being composed is the owner's own change, such as the emptying after a send.
      if (isComposing && mirror.textContent === text) return;
      if (!field.show(mirror)) return;
      isComposing = false;
      const before = text;
      text = field.text();
      if (text !== before) noteOwnersText(isAnswer);
      select(carrySelection(selection, before, text));
    },
    focus: () => focusOnceShown(element),
    select,
    detach: () => attached.abort(),
  };
}
