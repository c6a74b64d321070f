/*
 * Checks that values are written in the expected form and that `fromMarkdown` reads them back. The
 * first table fixes the exact draft where neighbouring characters call for a guard or an explicit
 * marker. Two smaller tests cover addresses that come back as links and links whose parts need
 * escaping. Last, `randomValue` builds nested values from a fixed seed, limited to what can make
 * the round trip unchanged.
 */
import { describe, expect, it } from "vitest";
import { rich, span } from "../../../tests/support/richText";
import { type SeededRandom, seededRandom } from "../../../tests/support/seededRandom";
import { normalizeEntities, validRichText } from "../rich/entities";
import { type RichTextValue, STYLE_ORDER, type TextEntity } from "../rich/value";
import { ZWSP as Z } from "./dialect";
import { fromMarkdown } from "./fromMarkdown";
import { toMarkdown } from "./toMarkdown";

const link = (start: number, end: number, url = "tel:1") => span("link", start, end, { url });

describe("writing a draft", () => {
  // Overlapping styles are cut to nest. For "abc" with italic on 0 to 2 and bold on 1 to 3, bold
  // wraps "bc" whole and italic is written twice, around "a" and around "b". Reading merges the
  // two italics again, because no text stands between them.
  it.each([
    [rich("a*b**c"), `a*b*${Z}*c`],
    [rich("foo", span("italic", 1, 3)), `f${Z}__oo__`],
    [rich("foo", span("italic", 0, 2)), `__fo__${Z}o`],
    [rich("ab", span("bold", 0, 2), span("italic", 1, 2)), `**a${Z}__b__**`],
    [rich("abc", span("italic", 0, 2), span("bold", 1, 3)), `__a__**__b__${Z}c**`],
    [rich("i++", span("underline", 0, 3)), `${Z}++i+${Z}+${Z}++${Z}`],
    [rich("ab", link(1, 2), span("underline", 1, 2)), `a${Z}++[b](tel:1)++${Z}`],
    [rich("+a +", span("underline", 1, 2), span("underline", 3, 4)), `+${Z}++a++${Z} ${Z}++${Z}+${Z}++${Z}`],
    [rich("a\n\nb", span("bold", 0, 4), span("quote", 0, 4)), "> **a**\n> \n> **b**"],
    [rich("x\n\ny", span("pre", 0, 1, { lang: "py" }), span("quote", 3, 4)), "```py\nx\n```\n\n> y"],
    [rich("@Ann", span("mention", 0, 4, { userId: "u" })), "[Ann](zuna://user/u)"],
    [rich("www.a/__b__**~~++c **"), `www.a/__b__**~~++c *${Z}*`],
    [rich("www.a/__b_", span("bold", 0, 10)), "**www.a/__b_**"],
    [rich("www.a", span("underline", 0, 5)), "++www.a++"],
  ])("turns %j into %j and back", (value, draft) => {
    expect(toMarkdown(value)).toBe(draft);
    expect(fromMarkdown(draft)).toStrictEqual(value);
  });

  // These values do not come back unchanged: reading adds a link over the whole body, with the
  // body as its address.
  it.each([
    ["ends like an open marker", rich("www.a/b_", span("italic", 0, 8)), "__[www.a/b_](www.a/b_)__"],
    [
      "stands under an explicit underline",
      rich("www.a/c++/d", span("underline", 0, 11)),
      `${Z}++[www.a/c++/d](www.a/c++/d)++${Z}`,
    ],
  ])("links an address to itself when it %s", (_, value, draft) => {
    expect(toMarkdown(value)).toBe(draft);
    expect(fromMarkdown(draft)).toStrictEqual(
      validRichText(value.body, [...value.entities!, link(0, value.body.length, value.body)]),
    );
  });

  // The reader ends a label at the first "](", so a space parts the two signs. In the address, the
  // parentheses and the no-break space are percent-encoded, as white space or an unpaired
  // parenthesis would stop the match. Only the draft is compared, since the value changes.
  it("escapes what would end a link early", () => {
    expect(toMarkdown(rich("a](b", link(0, 4, "www.a/(b)\u00a0")))).toBe("[a] (b](www.a/%28b%29%C2%A0)");
  });

  it("reads back the same for random values whose styles nest", () => {
    const random = seededRandom(105);
    for (let round = 0; round < 3000; round++) {
      const value = randomValue(random);
      const draft = toMarkdown(value);
      // The draft serves as the failure message, so a failing round shows its text.
      expect(inOneOrder(fromMarkdown(draft)), JSON.stringify(draft)).toStrictEqual(inOneOrder(value));
    }
  });
});

/** The order of entities over one range depends on the pieces that they were merged from. */
function inOneOrder({ body, entities = [] }: RichTextValue): RichTextValue {
  return { body, entities: normalizeEntities(entities) };
}

/**
 * Spreading a string splits it by code points, so "𝐀" and "😀" stay whole although each takes two
 * UTF-16 units. The single marker signs can also meet and form markers by chance.
 */
const WORDS = [..."aя7𝐀😀 ,)]*_~+", "**", "++"];
const WORDS_AND_ADDRESS = [...WORDS, " www.a/__b**c "];

/** Lines of text, quotes and code. Leaves out what the dialect cannot escape: "[", ">" and fences as text. */
function randomValue(random: SeededRandom): RichTextValue {
  // The functions below all append to this body and these entities, so the order of their calls
  // sets the offsets.
  let body = "";
  const entities: TextEntity[] = [];

  // The range is measured around `write`, so marks made inside it are pushed before the outer one.
  function mark(type: string, write: () => void, fields?: object): void {
    const start = body.length;
    write();
    entities.push(span(type, start, body.length, fields));
  }

  function words(pool: readonly string[]): void {
    body += random.list(1, 3, () => random.pick(pool)).join("");
  }

  // Each level passes on only the styles not yet used around it, so no style nests in itself and
  // the recursion ends.
  function inline(styles: readonly string[], underlined: boolean): void {
    // Under an underline an address may come back as a link, which the table above covers.
    const pool = underlined ? WORDS : WORDS_AND_ADDRESS;
    // A link's address holds the body's length at that point. Neighbouring links thus differ; with
    // equal addresses the reader would merge them.
    for (let count = random.int(1, 2); count > 0; count--) {
      const [style, ...others] = random.shuffle(styles);
      if (style && random.chance(0.5)) mark(style, () => inline(others, underlined || style === "underline"));
      else if (random.chance(0.15)) mark("link", () => words(pool), { url: `tel:${body.length}` });
      else if (random.chance(0.1)) mark("mention", () => (body += "@Ann"), { userId: "u" });
      else words(pool);
    }
  }

  // Each line ends in a plain full stop, or its styles and its quote would merge with the next line's.
  function line(): void {
    inline(STYLE_ORDER, false);
    body += ".";
  }

  line();
  // Shuffling and then cutting from the front gives each kind of block at most once, in either
  // order.
  for (const type of random.shuffle(["quote", "pre"]).slice(random.int(0, 2))) {
    body += random.pick(["\n", "\n\n", "\n\n\n"]);
    mark(type, type === "quote" ? line : () => (body += "x **y**\n z"));
  }
  // `fromMarkdown` ends with the same call, so both sides of the comparison have passed through
  // it.
  return validRichText(body, entities);
}
