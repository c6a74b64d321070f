/*
 * Pins down what a draft becomes when it is read: a body without its markers, and entities that
 * lie over that body. Each row of the table gives a name, a draft and the expected value. The
 * tests after it cover the limit on entities, drafts with nothing visible in them, and outer
 * spaces that must survive.
 */
import { describe, expect, it } from "vitest";
import { rich, span } from "../../../tests/support/richText";
import { ZWSP as Z } from "./dialect";
import { captionToRichText, fromMarkdown, richTextFromInput } from "./fromMarkdown";

const link = (start: number, end: number, url: string) => span("link", start, end, { url });

describe("reading a draft", () => {
  // Offsets count in the body, not in the draft. In the row with empty quote lines the body is
  // "a", three line breaks and "b", so the one quote runs from 0 to 5; an empty line without ">"
  // splits the quote instead.
  it.each([
    [
      "styles",
      "**a __b__** ++c++",
      rich("a b c", span("bold", 0, 3), span("italic", 2, 3), span("underline", 4, 5)),
    ],
    [
      "one style over several lines",
      "**a**\n\n**b** **c**",
      rich("a\n\nb c", span("bold", 0, 4), span("bold", 5, 6)),
    ],
    [
      "one link per address",
      "[a](tel:1)\n[b](tel:1)[c](tel:2)",
      rich("a\nbc", link(0, 3, "tel:1"), link(3, 4, "tel:2")),
    ],
    ["a mention", "[Anna](zuna://user/5f-1)", rich("@Anna", span("mention", 0, 5, { userId: "5f-1" }))],
    ["the labels of refused links", "[Bob](zuna://user/a_b) [x](ftp:y)", rich("Bob x")],
    ["an address as plain text", "[www.a.b", rich("[www.a.b")],
    ["a literal break", `a*${Z}*b${Z}c`, rich(`a**b${Z}c`)],
    ["one quote across empty quote lines", "> a\n>\n> \n> b", rich("a\n\n\nb", span("quote", 0, 5))],
    [
      "two quotes around an empty line",
      "> a\n\n> b",
      rich("a\n\nb", span("quote", 0, 1), span("quote", 3, 4)),
    ],
    ["a quote that ends in an empty line", "> a\n>\nb", rich("a\n\nb", span("quote", 0, 2))],
    ["no quote before its first text", ">\n> a", rich("\na", span("quote", 1, 2))],
    ["no empty quote lines at the end", "> a\n>  \n>", rich("a", span("quote", 0, 1))],
    ["nothing of a lone quote sign", ">", rich("")],
    ["code with its language", "``` js \n\n**x**\n```", rich("\n**x**", span("pre", 0, 6, { lang: "js" }))],
    ["code without a bad language", "```c sharp\nx\n```", rich("x", span("pre", 0, 1))],
    [
      "code between two quotes",
      "> a\n```\nx\n```\n> b",
      rich("a\nx\nb", span("quote", 0, 1), span("pre", 2, 3), span("quote", 4, 5)),
    ],
    ["a blank fence as typed", "```js\n \n```", rich("```js\n \n```")],
  ])("finds %s", (_, draft, value) => {
    expect(fromMarkdown(draft)).toStrictEqual(value);
  });

  it("counts a style over many lines as one of the hundred entities", () => {
    // The pieces are merged before validation, so 150 bold lines count once and the italic is
    // kept. Each line gives two units, "a" and a line break, so the last "a" ends at 299 and "b"
    // starts at 300.
    const { entities } = fromMarkdown(`${"**a**\n".repeat(150)}__b__`);
    expect(entities).toEqual([span("bold", 0, 299), span("italic", 300, 301)]);
  });

  it.each(["", "** **", ` \n${Z}\u200c\u200d\ufeff`])("finds nothing to send in %j", (draft) => {
    // Null tells the caller that there is nothing to send, whereas a caption falls back to an
    // empty body.
    expect(richTextFromInput(draft)).toBeNull();
    expect(captionToRichText(draft)).toStrictEqual({ body: "" });
  });

  it("does not trim what is sent", () => {
    expect(richTextFromInput(" x ")).toStrictEqual({ body: " x " });
  });
});
