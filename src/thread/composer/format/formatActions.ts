/*
 * Defines the formatting actions and how each one changes a text.
 */
import type { InlineMarker } from "../../../content/markdown/dialect";
import { type DraftSelection, toggleInlineMarker, wrapLink } from "../../../content/markdown/formatActions";
import type { InlineStyle } from "../../../content/rich/value";
import { t } from "../../../foundation/i18n/translate";

export interface FormatAction {
  id: InlineStyle | "link";
  marker?: InlineMarker;
}

/**
 * Rows and menu items are built in this order.
 */
export const FORMAT_ACTIONS: readonly FormatAction[] = [
  { id: "bold", marker: "**" },
  { id: "italic", marker: "__" },
  { id: "strike", marker: "~~" },
  { id: "underline", marker: "++" },
  { id: "link" },
];

/**
 * The id is part of the translation key, so a new action needs a string too.
 */
export function formatLabel({ id }: FormatAction): string {
  return t(`chats.format.${id}`);
}

/**
 * An action without a marker is taken for the link.
 */
export function applyFormat({ marker }: FormatAction, text: string, selection: DraftSelection): string {
  return (marker ? toggleInlineMarker(text, selection, marker) : wrapLink(text, selection)).text;
}
