/*
 * Finds texts and placeholders that stand out too little from what lies behind them. For each one
 * the colours behind it are painted over one another from the outermost element inwards, then the
 * text colour is laid on top with its opacity, and the ratio of the two is held against the limit
 * for its size. Where a picture lies behind, the ground is unknown and no finding is made.
 */
import { type Finding, quote } from "./finding";
import { emptyFieldsIn, lineage, lineBoxes, textsIn } from "./page";

type Rgb = number[];

/** The accessibility guidelines' level AA. */
const MIN_RATIO = 4.5;
const MIN_RATIO_OF_LARGE_TEXT = 3;
/**
 * Both sizes are compared with the computed font size, which is in CSS pixels: 24 pixels are 18
 * points, and 18.66 pixels are about 14.
 */
const LARGE_POINTS = 24;
const LARGE_BOLD_POINTS = 18.66;

const PICTURES = "svg, img, video, canvas";
const WHITE: Rgb = [255, 255, 255];
const LUMINANCE_WEIGHTS = [0.2126, 0.7152, 0.0722];

interface Lettering {
  text: string;
  element: Element;
  box: DOMRect;
  color: string;
}

export function findWeakContrast(layer: Element): Finding[] {
  const texts = textsIn(layer).flatMap(({ node, element }) => {
    // The first line stands for the whole text, and a text without a line box is left out.
    const [box] = lineBoxes(node);
    return box ? { text: node.data, element, box, color: getComputedStyle(element).color } : [];
  });
  const placeholders = emptyFieldsIn(layer).map((element) => {
    const { color } = getComputedStyle(element, "::placeholder");
    return { text: element.placeholder, element, box: element.getBoundingClientRect(), color };
  });
  return [...texts, ...placeholders].flatMap((lettering) => judge(lettering) ?? []);
}

function judge({ text, element, box, color }: Lettering): Finding | undefined {
  // Emoji bring their own colours, and what is disabled is meant to be faint.
  if (!/[\p{L}\p{N}]/u.test(text) || element.closest("[aria-disabled=true], :disabled")) return undefined;
  const ground = groundOf(element, box);
  if (!ground) return undefined;

  // The ink is what reaches the eye: a half transparent black on white counts as grey.
  const ink = paint(ground, color, opacityOf(element));
  const ratio = contrastRatio(ink, ground);
  if (ratio >= (isLarge(element) ? MIN_RATIO_OF_LARGE_TEXT : MIN_RATIO)) return undefined;
  return {
    kind: "weak contrast",
    subject: `${ratio.toFixed(2)}:1, ${hex(ink)} on ${hex(ground)}`,
    detail: quote(text),
  };
}

function isLarge(element: Element): boolean {
  const { fontSize, fontWeight } = getComputedStyle(element);
  return Number.parseFloat(fontSize) >= (Number(fontWeight) >= 700 ? LARGE_BOLD_POINTS : LARGE_POINTS);
}

/** The colour behind a text; undefined on a picture, which only an eye can judge. */
function groundOf(element: Element, box: DOMRect): Rgb | undefined {
  // This is the order of painting: the outermost element first, and before each element those
  // earlier siblings that lie under the text.
  const behind = lineage(element)
    .reverse()
    .flatMap((outer) => [...earlierSiblings(outer).filter((sibling) => covers(sibling, box)), outer]);

  let ground: Rgb | undefined = WHITE;
  for (const view of behind) {
    const { backgroundColor, backgroundImage } = getComputedStyle(view);
    const opacity = opacityOf(view);
    // An opaque background hides a picture beneath it, so an unknown ground becomes known again.
    // White is just a start here, as the next line paints over it completely.
    if (opacity === 1 && backgroundColor.startsWith("rgb(")) ground ??= WHITE;
    ground &&= paint(ground, backgroundColor, opacity);
    // An element that contains the text may hold a picture elsewhere, so only siblings count here.
    // A background image counts on either, and is checked after the colour because it lies above
    // it.
    const holdsPicture = !view.contains(element) && (view.matches(PICTURES) || view.querySelector(PICTURES));
    if (holdsPicture || backgroundImage !== "none") ground = undefined;
  }
  return ground;
}

/**
 * The recursion puts the first child first, so later siblings are painted over earlier ones.
 */
function earlierSiblings({ previousElementSibling: previous }: Element): Element[] {
  return previous ? [...earlierSiblings(previous), previous] : [];
}

/**
 * Only the middle of the box is tested, so a sibling that touches just the edge of a text does not
 * count as its ground.
 */
function covers(view: Element, { x, y, width, height }: DOMRect): boolean {
  const { left, right, top, bottom } = view.getBoundingClientRect();
  const [middleX, middleY] = [x + width / 2, y + height / 2];
  const isBlock = getComputedStyle(view).display !== "inline";
  return isBlock && left < middleX && middleX < right && top < middleY && middleY < bottom;
}

/**
 * Opacity multiplies on the way up: 0.5 inside 0.5 leaves 0.25.
 */
function opacityOf(element: Element): number {
  return lineage(element).reduce((product, outer) => product * Number(getComputedStyle(outer).opacity), 1);
}

/**
 * The numbers are picked out of the computed colour, and a missing fourth one means fully opaque.
 * With rgba(0, 0, 0, 0.5) on white each channel becomes 255 - 127.5, rounded to 128; an alpha of 0
 * leaves the ground as it is.
 */
function paint(ground: Rgb, cssColor: string, opacity: number): Rgb {
  const color = cssColor.match(/[\d.]+/g)?.map(Number) ?? [];
  const alpha = (color[3] ?? 1) * opacity;
  return ground.map((channel, index) => Math.round(channel + ((color[index] ?? 0) - channel) * alpha));
}

/**
 * The weights add up to 1, so black gives 0 and white gives 1.
 */
function luminance(color: Rgb): number {
  const linear = (share: number) => (share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4);
  return LUMINANCE_WEIGHTS.reduce(
    (sum, weight, index) => sum + weight * linear((color[index] ?? 0) / 255),
    0,
  );
}

/**
 * The lighter colour is divided by the darker, so the order of the two does not matter. For
 * #999999 on white this is 1.05 / 0.3685 = 2.849, which is cut to 2.84.
 */
function contrastRatio(one: Rgb, other: Rgb): number {
  const levels = [one, other].map((color) => luminance(color) + 0.05);
  // Rounded down, so that a near miss does not read as the limit.
  return Math.floor((100 * Math.max(...levels)) / Math.min(...levels)) / 100;
}

/**
 * Each channel must be a whole number from 0 to 255; the padding turns 0 into "00" and keeps six
 * digits.
 */
function hex(color: Rgb): string {
  return `#${color.map((channel) => channel.toString(16).padStart(2, "0")).join("")}`;
}
