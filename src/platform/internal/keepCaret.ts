const LETTER_OR_DIGIT = /[\p{L}\p{N}]/gu;

const placesOfLetters = (text: string) => [...text.matchAll(LETTER_OR_DIGIT)].map(({ index }) => index);

/**
 * A field that formats what is typed gets a new value, and the browser then puts the caret at the end. Called at
 * an edit, this brings the caret back before as many letters and digits as stood behind it.
 */
export function keepCaret(field: HTMLInputElement): void {
  const { value: typed, selectionEnd } = field;
  const behind = placesOfLetters(typed.slice(selectionEnd ?? typed.length)).length;
  if (behind === 0) return;
  // By then React has written the new value.
  queueMicrotask(() => {
    if (field.value === typed) return;
    const caret = placesOfLetters(field.value).at(-behind) ?? 0;
    field.setSelectionRange(caret, caret);
  });
}
