/*
 * Finds text that cannot be read whole in a layer: words that stick out of the area that can be
 * reached, words split over two lines, and placeholders wider than their field. The first two work
 * on one list of shown texts and measure words by their line boxes. A placeholder is no text node,
 * so its width is measured on a canvas instead.
 */
import { type Finding, quote } from "./finding";
import { emptyFieldsIn, lineBoxes, reachableArea, type ShownText, textsIn } from "./page";

const ROUNDING_POINTS = 1;
/** A line's box is higher than its letters: this share of it may be lost unseen. */
const BLANK_SHARE = 0.2;

export function findCutTexts(layer: Element): Finding[] {
  const texts = textsIn(layer);
  return [
    ...texts.filter(isClipped).map(({ element }) => quote(element.textContent)),
    ...texts.flatMap(brokenWords).map((word) => `${quote(word)}, broken over two lines`),
    ...emptyFieldsIn(layer)
      .filter(cutsPlaceholder)
      .map(({ placeholder }) => `${quote(placeholder)}, a placeholder`),
  ].map((subject) => ({ kind: "cut text", subject }));
}

function isClipped({ node, element }: ShownText): boolean {
  const area = reachableArea(element);
  // Word by word, because the blank that ends a line may hang over the edge.
  const words = [...node.data.matchAll(/\S+/g)];
  // Sideways the allowance is a fixed point, up and down a share of the line: a box 20 high may
  // lose 4, and is reported at 5.
  return words
    .flatMap(({ 0: word, index }) => lineBoxes(node, index, index + word.length))
    .some(
      ({ left, right, top, bottom, height }) =>
        Math.max(area.left - left, right - area.right) > ROUNDING_POINTS ||
        Math.max(area.top - top, bottom - area.bottom) > height * BLANK_SHARE,
    );
}

function brokenWords({ node }: ShownText): string[] {
  // Other scripts are left out, since some of them may wrap between any two characters. A hyphen
  // ends a match, so "well-known" counts as two words and may wrap there.
  return [...node.data.matchAll(/[\p{Script=Latin}\p{Script=Cyrillic}]+/gu)].flatMap(({ 0: word, index }) => {
    const lines = new Set(lineBoxes(node, index, index + word.length).map(({ top }) => top));
    return lines.size > 1 ? word : [];
  });
}

function cutsPlaceholder(field: HTMLInputElement): boolean {
  const ruler = new OffscreenCanvas(1, 1).getContext("2d");
  if (!ruler) return false;
  const { font, paddingLeft, paddingRight } = getComputedStyle(field);
  ruler.font = font;
  // clientWidth includes the padding: 200 wide with 12 on both sides leaves 176, so a placeholder
  // is reported from just above 177.
  const room = field.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
  return ruler.measureText(field.placeholder).width > room + ROUNDING_POINTS;
}
