import { splitAutolinks } from "../rich/autolinks";
import type { RichSegment } from "../rich/segments";
import { mentionAddress, styleOfCharacter, ZWSP } from "./dialect";

/** One run within one line, without the markers of its styles. */
export function writeRun(run: RichSegment, underExplicitUnderline: boolean): string {
  const { text, styles, url, mentionUserId } = run;
  if (mentionUserId) return writeLink(text.replace(/^@/, ""), mentionAddress(mentionUserId));
  if (url) return writeLink(text, url);

  // An address takes no escapes: it would keep them and never open again. Where the marker behind it
  // needs one, the address is written as a link to itself, whose label is read verbatim.
  function writeAddress(address: string): string {
    const endsLikeOpenMarker = styles.some((style) => style === styleOfCharacter(address.at(-1)));
    return underExplicitUnderline || endsLikeOpenMarker ? writeLink(address, address) : address;
  }

  return splitAutolinks(text)
    .map((segment) => (segment.url ? writeAddress(segment.text) : neutralizeMarkers(segment.text)))
    .join("");
}

/** Joins written texts so that no marker fuses with what stands beside it. */
export function joinGuarded(texts: readonly string[]): string {
  return texts
    .map((text, index) => {
      const fuses = styleOfCharacter(text[0]) && text[0] === texts[index - 1]?.at(-1);
      return fuses ? ZWSP + text : text;
    })
    .join("");
}

function writeLink(label: string, address: string): string {
  return `[${linkLabel(label)}](${encodeUrlForMarkdown(address)})`;
}

function neutralizeMarkers(text: string): string {
  return text.replace(/([*_~+])(?=\1)/g, `$1${ZWSP}`);
}

function linkLabel(text: string): string {
  return text.replaceAll("](", "] (");
}

function encodeUrlForMarkdown(address: string): string {
  return address.replaceAll("(", "%28").replaceAll(")", "%29").replace(/\s/g, encodeURIComponent);
}
