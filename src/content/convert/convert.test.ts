/*
 * Checks how pasted chat text becomes a body with entities, and how such a value is exported to
 * plain text and HTML. The import cases compare whole values, while the export cases compare exact
 * strings, so a shifted offset or a changed tag order fails.
 */
import { describe, expect, it } from "vitest";
import { rich, span } from "../../../tests/support/richText";
import { fromWhatsApp, looksLikeWhatsApp, MAX_WHATSAPP_LENGTH } from "./fromWhatsApp";
import { richTextToHtml } from "./toHtml";
import { richTextToPlain } from "./toPlain";

describe("importing pasted chat text", () => {
  // In the emoji row the second asterisk stands beside half of a surrogate pair, which is no
  // boundary, so bold runs on to the last one: offset 0, length 6 in UTF-16 units.
  it.each([
    ["*a* _b_ ~c~", rich("a b c", span("bold", 0, 1), span("italic", 2, 3), span("strike", 4, 5))],
    ["(*a _b_*)", rich("(a b)", span("bold", 1, 4), span("italic", 3, 4))],
    ["*see www.a.b/_c_/d*", rich("see www.a.b/_c_/d", span("bold", 0, 17))],
    ["*a*😀 b*", rich("a*😀 b", span("bold", 0, 6))],
    ["> a\n> *b*\nc\n> d", rich("a\nb\nc\nd", span("quote", 0, 3), span("bold", 2, 3), span("quote", 6, 7))],
    ["> a\n ``` \n*b*\n```", rich("a\n*b*", span("quote", 0, 1), span("pre", 2, 5))],
    ["a\n```\n\n```", rich("a\n")],
  ])("reads %j", (text, value) => {
    expect(fromWhatsApp(text)).toStrictEqual(value);
  });

  it.each(["snake_case_name", "* a*", "*a *", "*a*b", "**", ">a", "```\n```", "```js\na\n```"])(
    "leaves %j as it is",
    (text) => {
      // Strict equality also fails on an `entities` member that is present but undefined.
      expect(fromWhatsApp(text)).toStrictEqual({ body: text });
    },
  );

  // The last row is one unit over the limit, so its valid bold marker is never parsed.
  it.each([
    ["a quoted line", "> a", true],
    ["plain text", "a", false],
    ["text with our own markers", "*a* **b**", false],
    ["text beyond the limit", "*a* ".padEnd(MAX_WHATSAPP_LENGTH + 1), false],
  ])("tells whether %s is worth importing", (_, text, worth) => {
    expect(looksLikeWhatsApp(text)).toBe(worth);
  });
});

describe("exports", () => {
  it("put hidden addresses after their labels in plain text", () => {
    // The middle label already shows its address apart from the scheme, so nothing is added after
    // it.
    const links = [
      span("link", 0, 1, { url: "tel:1" }),
      span("link", 2, 5, { url: "https://a.b" }),
      span("link", 6, 7, { url: "www.c" }),
    ];
    expect(richTextToPlain(rich("x a.b y", ...links))).toBe("x (tel:1) a.b y (www.c)");
  });

  // Underline is listed before bold, yet `strong` comes outermost: nesting follows the segment's
  // styles, not the order of the entities.
  it.each([
    ["escape text", rich("<a>&\n\"'"), "&lt;a&gt;&amp;<br>&quot;&#39;"],
    [
      "nest styles inside an escaped anchor",
      rich("x", span("underline", 0, 1), span("bold", 0, 1), span("link", 0, 1, { url: 'www.a/"><b' })),
      '<a href="https://www.a/&quot;&gt;&lt;b"><strong><u>x</u></strong></a>',
    ],
    ["link addresses, not codes", rich("1234 http://a"), '1234 <a href="http://a">http://a</a>'],
    ["never link an unsafe address", rich("http://a\u202eb"), "http://a\u202eb"],
    [
      "keep the line breaks of code",
      rich("a\nb\n<\nd", span("quote", 0, 3), span("pre", 4, 7, { lang: "js" })),
      "<blockquote>a<br>b</blockquote><pre><code>&lt;\nd</code></pre>",
    ],
  ])("%s in HTML", (_, value, html) => {
    expect(richTextToHtml(value)).toBe(html);
  });
});
