import type { DraftSelection } from "../../../content/markdown/formatActions";
import { type RichTextValue, toMarkdown } from "../../../content/richText";
import type { TextEdit } from "../../../uikit/emoji/emojiText";

/** The clipboard holds plain text only, so the formatted form of a copied message is kept beside it. */
export interface RememberedCopy {
  /** Exactly what was put on the clipboard. */
  plain: string;
  rich: RichTextValue;
}

/** A single character is as likely typed as pasted. */
const MIN_PASTE_LENGTH = 2;

let slot: RememberedCopy | null = null;

export function rememberCopy(copy: RememberedCopy): void {
  slot = copy;
}

export function rememberedCopy(): RememberedCopy | null {
  return slot;
}

export function clearRememberedCopy(): void {
  slot = null;
}

/**
 * If the change from `previous` to `next` looks like a paste of the remembered copy, returns `next` with the
 * copy's markdown in that place. `selection` is the one before the change.
 */
export function resolveRichPaste(
  previous: string,
  next: string,
  copy: RememberedCopy | null,
  selection: DraftSelection | null,
): TextEdit | null {
  if (!copy || copy.plain.length < MIN_PASTE_LENGTH || !copy.rich.entities?.length) return null;
  const { plain } = copy;
  const start = selection ? Math.min(selection.start, selection.end) : -1;
  const end = selection ? Math.max(selection.start, selection.end) : -1;
  const removedLength = previous.length + plain.length - next.length;
  if (removedLength < 0) return null;

  function isPastedAt(at: number): boolean {
    const kept = previous.startsWith(next.slice(0, at)) && previous.endsWith(next.slice(at + plain.length));
    if (!kept || removedLength === 0) return kept;
    // If either end of the copied text was already there, the user has typed the rest and not pasted it.
    const removed = previous.slice(at, at + removedLength);
    const isCompleted = plain.startsWith(removed) || plain.endsWith(removed);
    return at === start && removed === previous.slice(start, end) && !isCompleted;
  }

  const places = occurrences(next, plain).filter(isPastedAt);
  const at = places.includes(start) ? start : places[0];
  if (at === undefined) return null;
  const head = next.slice(0, at) + toMarkdown(copy.rich);
  return { text: head + next.slice(at + plain.length), caret: head.length };
}

/** Overlapping ones included. */
function occurrences(text: string, part: string): number[] {
  const places: number[] = [];
  for (let at = text.indexOf(part); at >= 0; at = text.indexOf(part, at + 1)) places.push(at);
  return places;
}
