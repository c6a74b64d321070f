import { entityEnd, type RichTextValue } from "../rich/value";
import { cutsPair } from "../text/characters";
import { isGraphemeBoundary } from "../text/graphemes";

/** One part ends at `end` and the following one starts at `next`; the separator between them is dropped. */
export interface Cut {
  end: number;
  next: number;
}

interface CutRule {
  appliesAt(body: string, position: number): boolean;
  separatorLength: number;
  allowedInCode: boolean;
}

const SPACES = new Set<string | undefined>([" ", "\t", "\u00a0"]);
const SENTENCE_ENDS = new Set<string | undefined>([".", "!", "?", "…"]);

/** The best first: a paragraph break, a line break, the end of a sentence, a space. */
const SOFT_CUTS: readonly CutRule[] = [
  {
    appliesAt: (body, at) => body[at] === "\n" && body[at + 1] === "\n",
    separatorLength: 2,
    allowedInCode: false,
  },
  {
    appliesAt: (body, at) => body[at] === "\n",
    separatorLength: 1,
    allowedInCode: true,
  },
  {
    appliesAt: (body, at) => SPACES.has(body[at]) && SENTENCE_ENDS.has(body[at - 1]),
    separatorLength: 1,
    allowedInCode: false,
  },
  {
    appliesAt: (body, at) => SPACES.has(body[at]),
    separatorLength: 1,
    allowedInCode: false,
  },
];

const HARD_CUT: CutRule = { appliesAt: () => true, separatorLength: 0, allowedInCode: true };

/** The most readable cut that leaves from 1 to `limit` units after `start`. */
export function chooseCut({ body, entities = [] }: RichTextValue, start: number, limit: number): Cut {
  const windowEnd = start + limit;
  const firstPosition = start + 1;
  const upperHalf = Math.max(start + Math.floor(limit / 2), firstPosition);

  const isInside = (type: string, position: number) =>
    entities.some(
      (entity) => entity.offset < position && position < entityEnd(entity) && entity.type === type,
    );

  function lastCut(rule: CutRule, lowest: number, throughLinks: boolean): Cut | undefined {
    const mayCutAt = (position: number) =>
      !isInside("mention", position) &&
      (throughLinks || !isInside("link", position)) &&
      isGraphemeBoundary(body, position);

    for (let end = windowEnd; end >= lowest; end--) {
      if (!rule.appliesAt(body, end) || (!rule.allowedInCode && isInside("pre", end))) continue;
      const next = end + rule.separatorLength;
      if (mayCutAt(end) && mayCutAt(next)) return { end, next };
    }
    return undefined;
  }

  // Any cut in the upper half of the window beats every cut in the lower half, so that no part is very short.
  function softCut(throughLinks: boolean): Cut | undefined {
    for (const lowest of [upperHalf, firstPosition]) {
      for (const rule of SOFT_CUTS) {
        const cut = lastCut(rule, lowest, throughLinks);
        if (cut) return cut;
      }
    }
    return undefined;
  }

  return (
    softCut(false) ??
    softCut(true) ??
    lastCut(HARD_CUT, firstPosition, false) ??
    lastCut(HARD_CUT, firstPosition, true) ??
    forcedCut(body, firstPosition, windowEnd)
  );
}

/** This is the last resort, when one mention or one grapheme fills the whole window. */
function forcedCut(body: string, lowest: number, highest: number): Cut {
  for (let end = highest; end >= lowest; end--) {
    if (isGraphemeBoundary(body, end)) return { end, next: end };
  }
  // The grapheme breaks wherever the cut falls, so the part takes all the whole characters that fit.
  const end = highest > lowest && cutsPair(body, highest) ? highest - 1 : highest;
  return { end, next: end };
}
