import type { ChatMessage } from "../../chatdata/model/message";
import {
  MAX_MESSAGE_LENGTH,
  MAX_MESSAGE_PARTS,
  type RichTextValue,
  richTextFromInput,
  splitRichText,
} from "../../content/richText";

/** `draft` is the trimmed input, to be given back when the send cannot start. */
export type SendDecision =
  | { kind: "ignore" }
  | { kind: "tooLong"; n: number; max: number }
  | { kind: "editTooLong"; n: number; max: number }
  | { kind: "send"; draft: string; text: RichTextValue; replying: ChatMessage | null }
  | { kind: "edit"; draft: string; text: RichTextValue; editing: ChatMessage };

export interface SendContext {
  editing?: ChatMessage | null;
  replying?: ChatMessage | null;
}

export function decideSend(input: string, { editing, replying = null }: SendContext): SendDecision {
  const draft = input.trim();
  const text = richTextFromInput(draft);
  if (!text) return { kind: "ignore" };

  const n = text.body.length;
  if (editing) {
    return n > MAX_MESSAGE_LENGTH
      ? { kind: "editTooLong", n, max: MAX_MESSAGE_LENGTH }
      : { kind: "edit", draft, text, editing };
  }
  // Parts are counted, not units: cuts fall between words, so a text below the maximum can need one part more.
  return splitRichText(text).length > MAX_MESSAGE_PARTS
    ? { kind: "tooLong", n, max: MAX_MESSAGE_LENGTH * MAX_MESSAGE_PARTS }
    : { kind: "send", draft, text, replying };
}
