// This folder says what a message is, in pure functions: rich text, the markup of drafts, envelopes and
// franking. This file offers every operation on rich text under one import; each may equally be taken from its
// own file.

export { fromWhatsApp, looksLikeWhatsApp } from "./convert/fromWhatsApp";
export { richTextToHtml } from "./convert/toHtml";
export { richTextToPlain } from "./convert/toPlain";
export { captionToRichText, fromMarkdown, richTextFromInput } from "./markdown/fromMarkdown";
export { toMarkdown } from "./markdown/toMarkdown";
export { splitAutolinks } from "./rich/autolinks";
export { toRichBlocks } from "./rich/blocks";
export { MAX_ENTITIES, normalizeEntities, validateEntities } from "./rich/entities";
export { hasListLines, listMarkerLength, splitCodeLines, splitRichLines } from "./rich/lines";
export { sliceRichText, trimRichText } from "./rich/slice";
export { entityEnd, isKnownEntity, type RichTextValue, STYLE_ORDER, type TextEntity } from "./rich/value";
export { assertEditFits, MAX_MESSAGE_LENGTH, MAX_MESSAGE_PARTS, MessageTooLongError } from "./split/limits";
export { splitForSend, splitRichText } from "./split/split";
export { isGraphemeBoundary } from "./text/graphemes";
