/** A stored preview is plain text, so it marks an attachment with an emoji; the list draws an icon instead. */
const GLYPHS = [
  ["📷", "photo"],
  ["🎬", "video"],
  ["📄", "file"],
  ["🎵", "audio"],
  ["🎤", "voice"],
  ["⏺", "videoNote"],
  ["👤", "contact"],
  ["🎙", "groupCall"],
] as const;

const CAPTION_SEPARATOR = " · ";

export type PreviewGlyph = (typeof GLYPHS)[number][1];

export interface PreviewParts {
  /** The mark of an own message. */
  lead: string;
  glyph?: PreviewGlyph;
  /** What the attachment is. */
  label: string;
  /** The message, or the attachment's caption with its separator. */
  text: string;
}

export function splitPreviewGlyph(preview: string, ownPrefix: string): PreviewParts {
  const lead = preview.startsWith(ownPrefix) ? ownPrefix : "";
  const rest = preview.slice(lead.length);
  const found = GLYPHS.find(([emoji]) => rest.startsWith(emoji));
  if (!found) return { lead, label: "", text: rest };

  const [emoji, glyph] = found;
  const words = rest.slice(emoji.length).replace(/^\uFE0F? ?/, "");
  const separatorAt = words.indexOf(CAPTION_SEPARATOR);
  const labelEnd = separatorAt < 0 ? words.length : separatorAt;
  return { lead, glyph, label: words.slice(0, labelEnd), text: words.slice(labelEnd) };
}
