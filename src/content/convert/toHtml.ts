/*
 * Turns a rich text value into an HTML string. The value is split into blocks, and the segments of
 * each are escaped, wrapped in style tags and then in an anchor; code blocks skip the styling and
 * keep their line breaks.
 */
import { type RichBlock, toRichBlocks } from "../rich/blocks";
import { safeHref } from "../rich/links";
import type { RichSegment } from "../rich/segments";
import type { InlineStyle, RichTextValue } from "../rich/value";

const STYLE_TAGS: Record<InlineStyle, string> = { bold: "strong", italic: "em", strike: "s", underline: "u" };

export function richTextToHtml(value: RichTextValue): string {
  return toRichBlocks(value).map(blockHtml).join("");
}

function blockHtml(block: RichBlock): string {
  if (block.kind === "codeblock") return element("pre", element("code", escapeHtml(block.text)));
  const html = block.segments.map(segmentHtml).join("");
  return block.kind === "quote" ? element("blockquote", html) : html;
}

function segmentHtml({ text, styles, url }: RichSegment): string {
  const escaped = escapeHtml(text).replaceAll("\n", "<br>");
  // Folding from the right leaves the first style outermost.
  const styled = styles.reduceRight((inner, style) => element(STYLE_TAGS[style], inner), escaped);
  const href = url && safeHref(url);
  return href ? `<a href="${escapeHtml(href)}">${styled}</a>` : styled;
}

function element(tag: string, innerHtml: string): string {
  return `<${tag}>${innerHtml}</${tag}>`;
}

function escapeHtml(text: string): string {
  // The ampersand must go first, or it would escape the entities that the later replacements
  // write.
  return text
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;")
    .replaceAll('"', "&quot;")
    .replaceAll("'", "&#39;");
}
