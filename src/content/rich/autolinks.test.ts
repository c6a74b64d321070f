/*
 * Checks which addresses and digit codes are found in plain text and how the text is split at
 * them. The tables compare the found pieces themselves.
 */
import { describe, expect, it } from "vitest";
import { autolinkLengthAt, findCodeRanges, findUrlRanges, splitAutolinks } from "./autolinks";

describe("addresses in text", () => {
  it.each([
    ["go https://a.b/?q=1!!) now", ["https://a.b/?q=1"]],
    ["https://a.b/x_(y)", ["https://a.b/x_(y"]],
    ["xhttp://a.b «www.c»", ["http://a.b", "www.c"]],
    ["HTTPS://A.B WWW.a.b a.b.c www. ftp://a", []],
    ["awww... https://?", []],
  ])("of %j are %j", (text, addresses) => {
    expect(findUrlRanges(text).map(({ start, end }) => text.slice(start, end))).toEqual(addresses);
  });

  it("are measured only where they start", () => {
    // Index 3 is the blank before the address and 5 is inside it; from 4 the final dot is not
    // counted, which leaves 7.
    expect([3, 4, 5].map((index) => autolinkLengthAt("see www.a.b.", index))).toEqual([0, 7, 0]);
  });
});

describe("codes in text", () => {
  // A letter or number of any script touching the digits rules them out, even the superscript in
  // "12345²".
  it.each([
    ["1234-56789", ["1234", "56789"]],
    ["код: １２３４", ["１２３４"]],
    ["123 a1234 1234я 12345² 𝐀1234", []],
  ])("of %j are %j", (text, codes) => {
    expect(findCodeRanges(text).map(({ copy }) => copy)).toEqual(codes);
  });

  it("are split off only when asked, and never from an address", () => {
    const text = "pin 1234 at www.a.b/1234";
    const address = { text: "www.a.b/1234", url: "https://www.a.b/1234" };
    expect(splitAutolinks(text)).toEqual([{ text: "pin 1234 at " }, address]);
    expect(splitAutolinks(text, { codes: true })).toEqual([
      { text: "pin " },
      { text: "1234", copy: "1234" },
      { text: " at " },
      address,
    ]);
  });
});
