import { sliceRichText, trimRichText } from "../rich/slice";
import type { RichTextValue } from "../rich/value";
import { isBlank } from "../text/characters";
import { chooseCut } from "./chooseCut";
import { MAX_MESSAGE_LENGTH, MAX_MESSAGE_PARTS, MessageTooLongError } from "./limits";

/** A value that fits comes back untouched; the parts of a longer one are trimmed, and blank ones dropped. */
export function splitRichText(value: RichTextValue, limit = MAX_MESSAGE_LENGTH): RichTextValue[] {
  const { length } = value.body;
  if (length <= limit) return [value];
  const parts: RichTextValue[] = [];
  let start = 0;
  while (length - start > limit) {
    const cut = chooseCut(value, start, limit);
    parts.push(sliceRichText(value, start, cut.end));
    start = cut.next;
  }
  parts.push(sliceRichText(value, start, length));
  return parts.map(trimRichText).filter(isWorthSending);
}

/** Good cuts leave parts short of the limit, so even a text below the error's `max` may be refused. */
export function splitForSend(value: RichTextValue): RichTextValue[] {
  const parts = splitRichText(value);
  if (parts.length > MAX_MESSAGE_PARTS) {
    throw new MessageTooLongError(
      "MESSAGE_TOO_LONG",
      value.body.length,
      MAX_MESSAGE_PARTS * MAX_MESSAGE_LENGTH,
    );
  }
  return parts;
}

function isWorthSending({ body, entities = [] }: RichTextValue): boolean {
  return !isBlank(body) || entities.some(({ type }) => type === "pre");
}
