import { isSelfLabeledLink } from "../rich/links";
import { entityEnd, fitsBody, type RichTextValue } from "../rich/value";

/** For the clipboard: a link whose label hides its address gets the address after it, in parentheses. */
export function richTextToPlain({ body, entities = [] }: RichTextValue): string {
  const links = entities.filter((entity) => entity.type === "link" && fitsBody(entity, body));
  let plain = body;
  // From the last to the first, so that an insertion moves no link that is still to come.
  for (const link of links.sort((a, b) => b.offset - a.offset)) {
    const end = entityEnd(link);
    if (!link.url || isSelfLabeledLink(body.slice(link.offset, end), link.url)) continue;
    plain = `${plain.slice(0, end)} (${link.url})${plain.slice(end)}`;
  }
  return plain;
}
