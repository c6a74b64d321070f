/*
 * Checks how a name is sized, shortened and escaped on the sticker.
 */
import { expect, it } from "vitest";
import { fitLetters, moodHintSvg } from "./moodHintSvg";

it.each([
  ["a".repeat(10), "a".repeat(10), 17],
  ["😺".repeat(11), "😺".repeat(11), 16.4],
  ["a".repeat(16), "a".repeat(16), 11.2],
  ["a".repeat(20), `${"a".repeat(15)}…`, 11.2],
])("fits the name %s", (label, shown, size) => {
  expect(fitLetters(label)).toEqual({ letters: [...shown], size });
});

it("writes markup in a name as letters", () => {
  const letters = [...moodHintSvg("wink", "<&").matchAll(/<text [^>]*>(.*?)<\/text>/g)].map(
    ([, text]) => text,
  );
  // Each letter is found twice, because the halos come first and the letters themselves follow.
  expect(letters).toEqual(["&lt;", "&amp;", "&lt;", "&amp;"]);
});
