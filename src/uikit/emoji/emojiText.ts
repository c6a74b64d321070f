import emojiSequences from "virtual:emoji/sequences";
import type { DraftSelection } from "../../content/markdown/formatActions";
import { characterBefore } from "../../content/text/characters";

export interface TextEdit {
  text: string;
  caret: number;
}

/** Asks for the coloured form of the character before it. Keyboards differ in where they put one. */
const VARIATION_SELECTOR = "\uFE0F";

let index: { known: ReadonlySet<string>; maxLen: number } | undefined;

/** Every emoji there is, without variation selectors, and the length of the longest. */
function knownSequences() {
  if (!index) {
    const sequences = emojiSequences.split(" ");
    index = { known: new Set(sequences), maxLen: Math.max(...sequences.map(({ length }) => length)) };
  }
  return index;
}

/** How many emoji the text consists of; 0 when there are more than `max`, or anything else but white space. */
export function emojiOnlyCount(text: string, max = 3): number {
  const { known, maxLen } = knownSequences();
  let rest = text.replace(/\s|\uFE0F/g, "");
  if (rest.length > maxLen * max) return 0;

  let count = 0;
  while (rest) {
    let length = Math.min(maxLen, rest.length);
    while (length > 0 && !known.has(rest.slice(0, length))) length--;
    if (length === 0 || ++count > max) return 0;
    rest = rest.slice(length);
  }
  return count;
}

export function insertAtSelection(text: string, selection: DraftSelection, insert: string): TextEdit {
  const { start, end } = within(text, selection);
  return { text: text.slice(0, start) + insert + text.slice(end), caret: start + insert.length };
}

/** Removes the selection, else the whole emoji or the one character before the caret. */
export function deleteBackward(text: string, selection: DraftSelection): TextEdit {
  const { start, end } = within(text, selection);
  const from = start < end ? start : end - lengthOfLastGlyph(text.slice(0, end));
  return insertAtSelection(text, { start: from, end }, "");
}

function lengthOfLastGlyph(text: string): number {
  const { known, maxLen } = knownSequences();
  // Each unit of a sequence may be followed by a selector.
  for (let length = Math.min(text.length, 2 * maxLen); length >= 2; length--) {
    const run = text.slice(-length);
    // A selector at the head of the run belongs to the emoji before it.
    if (!run.startsWith(VARIATION_SELECTOR) && known.has(run.replaceAll(VARIATION_SELECTOR, "")))
      return length;
  }
  return characterBefore(text, text.length)?.length ?? 0;
}

function within(text: string, { start, end }: DraftSelection): DraftSelection {
  const clamp = (offset: number) => Math.max(0, Math.min(offset, text.length));
  return { start: clamp(Math.min(start, end)), end: clamp(Math.max(start, end)) };
}
