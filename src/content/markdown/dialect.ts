import { USER_ID_RE } from "../rich/links";
import type { InlineStyle } from "../rich/value";
import { characterAt, characterBefore, isLetterOrNumber } from "../text/characters";

/**
 * The dialect's only escape, and invisible in a draft. Between two equal marker characters it keeps them
 * literal; outside "__" or "++" it makes the explicit form, which works where the plain one would not.
 */
export const ZWSP = "\u200b";

export const STYLE_MARKERS = { bold: "**", italic: "__", strike: "~~", underline: "++" } as const;

export type InlineMarker = (typeof STYLE_MARKERS)[InlineStyle];

export const QUOTE_MARKER = "> ";

const MENTION_ADDRESS_PREFIX = "zuna://user/";

const STYLES_BY_CHARACTER = new Map<string | undefined, InlineStyle>([
  ["*", "bold"],
  ["_", "italic"],
  ["~", "strike"],
  ["+", "underline"],
]);

/** The style whose marker is made of this character. */
export function styleOfCharacter(character: string | undefined): InlineStyle | undefined {
  return STYLES_BY_CHARACTER.get(character);
}

export function hasExplicitForm(marker: InlineMarker): boolean {
  return marker === "__" || marker === "++";
}

/**
 * Whether a plain marker counts between these characters, `inside` being the one on its content's side.
 * This is what keeps snake__case__names and i++ plain text.
 */
export function isFlanked(marker: InlineMarker, outside?: string, inside?: string): boolean {
  if (!hasExplicitForm(marker) || !isLetterOrNumber(outside)) return true;
  return marker === "++" && isLetterOrNumber(inside);
}

/** Whether a plain "++" would both open and close around `content`. */
export function underlineIsFlanked(before: string | undefined, content: string, after?: string): boolean {
  return (
    isFlanked("++", before, characterAt(content, 0)) &&
    isFlanked("++", after, characterBefore(content, content.length))
  );
}

export function underlineNeedsExplicit(before: string | undefined, content: string, after?: string): boolean {
  if (content === "") return false;
  if (content.includes("++") || content.startsWith("+") || content.endsWith("+")) return true;
  return !underlineIsFlanked(before, content, after);
}

export function openingForm(marker: InlineMarker, explicit: boolean): string {
  return explicit ? ZWSP + marker : marker;
}

export function closingForm(marker: InlineMarker, explicit: boolean): string {
  return explicit ? marker + ZWSP : marker;
}

export function mentionAddress(userId: string): string {
  return MENTION_ADDRESS_PREFIX + userId;
}

export function mentionUserId(address: string): string | null {
  const userId = address.slice(MENTION_ADDRESS_PREFIX.length);
  return address.startsWith(MENTION_ADDRESS_PREFIX) && USER_ID_RE.test(userId) ? userId : null;
}
