/*
 * Edits the text of a draft for formatting commands: it toggles an inline marker on the selection
 * or turns the selection into a link. Both cut the draft into the text before, inside and after
 * the selection, change these parts and join them again, and the new selection follows from the
 * lengths of the parts. A toggle first tries to remove markers and adds them only when neither
 * removal applies.
 */
import { characterAt, characterBefore } from "../text/characters";
import {
  closingForm,
  hasExplicitForm,
  type InlineMarker,
  isFlanked,
  openingForm,
  underlineNeedsExplicit,
} from "./dialect";

/** In UTF-16 units; the ends may come in either order. */
export interface DraftSelection {
  start: number;
  end: number;
}

export interface DraftEdit {
  text: string;
  selection: DraftSelection;
}

interface SplitDraft {
  before: string;
  selected: string;
  after: string;
}

/** Removes the marker from just inside or just outside the selection, or else puts it around it. */
export function toggleInlineMarker(text: string, selection: DraftSelection, marker: InlineMarker): DraftEdit {
  const draft = splitAtSelection(text, selection);
  return joinDraft(unwrapInside(draft, marker) ?? unwrapAround(draft, marker) ?? wrap(draft, marker));
}

/** Makes the selection a link's label and leaves the caret where the address is to be typed. */
export function wrapLink(text: string, selection: DraftSelection): DraftEdit {
  const { before, selected, after } = splitAtSelection(text, selection);
  // With nothing selected, the new selection collapses to the length of `before`: "see it" with 0
  // to 3 selected gives "[see](", so the caret stands at 6.
  return joinDraft({ before: `${before}[${selected}](`, selected: "", after: `)${after}` });
}

function splitAtSelection(text: string, selection: DraftSelection): SplitDraft {
  const start = Math.max(0, Math.min(selection.start, selection.end));
  // Only negative offsets are clamped, because slice itself stops at the end of the text. The
  // selection that is returned is measured from the parts, so it stays within the text too.
  const end = Math.max(0, selection.start, selection.end);
  return { before: text.slice(0, start), selected: text.slice(start, end), after: text.slice(end) };
}

function joinDraft({ before, selected, after }: SplitDraft): DraftEdit {
  return {
    text: before + selected + after,
    selection: { start: before.length, end: before.length + selected.length },
  };
}

/** The explicit forms come first, because each of them contains the plain form. */
function formsOf(marker: InlineMarker): { openers: string[]; closers: string[] } {
  const explicitness = hasExplicitForm(marker) ? [true, false] : [false];
  return {
    openers: explicitness.map((explicit) => openingForm(marker, explicit)),
    closers: explicitness.map((explicit) => closingForm(marker, explicit)),
  };
}

function unwrapInside(draft: SplitDraft, marker: InlineMarker): SplitDraft | undefined {
  const { selected } = draft;
  const { openers, closers } = formsOf(marker);
  const opener = openers.find((form) => selected.startsWith(form));
  const closer = closers.find((form) => selected.endsWith(form));
  // At least one unit must remain between the markers. The test also keeps one marker from
  // counting as both opener and closer: a selected "**" starts and ends with "**", but 2 <= 4
  // rejects it.
  if (!opener || !closer || selected.length <= opener.length + closer.length) return undefined;
  return { ...draft, selected: selected.slice(opener.length, -closer.length) };
}

/**
 * This works for an empty selection too, so a second toggle at a caret removes the pair that the
 * first one put around it.
 */
function unwrapAround({ before, selected, after }: SplitDraft, marker: InlineMarker): SplitDraft | undefined {
  const { openers, closers } = formsOf(marker);
  const opener = openers.find((form) => before.endsWith(form));
  const closer = closers.find((form) => after.startsWith(form));
  if (!opener || !closer) return undefined;
  return { before: before.slice(0, -opener.length), selected, after: after.slice(closer.length) };
}

function wrap(draft: SplitDraft, marker: InlineMarker): SplitDraft {
  const [opener, closer] = pickForms(draft, marker);
  return { before: draft.before + opener, selected: draft.selected, after: closer + draft.after };
}

/**
 * Underline takes one decision for both ends, while the other markers decide for each end alone.
 * In "a ‹b›c" with "__", the space allows a plain opener, but the "c" calls for an explicit
 * closer.
 */
function pickForms({ before, selected, after }: SplitDraft, marker: InlineMarker): [string, string] {
  const previous = characterBefore(before, before.length);
  const next = characterAt(after, 0);
  if (marker === "++") {
    const explicit = underlineNeedsExplicit(previous, selected, next);
    return [openingForm(marker, explicit), closingForm(marker, explicit)];
  }
  return [openingForm(marker, !isFlanked(marker, previous)), closingForm(marker, !isFlanked(marker, next))];
}
