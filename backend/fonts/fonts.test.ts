/*
 * Fetches each caption font from a running backend and parses it, to prove that it can draw both
 * alphabets and that its licence is served.
 */
import { Font } from "fonteditor-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { TEXT_FONTS } from "../../src/media/editor/text/fonts";
import { startTestBackend, type TestBackend } from "../../tests/support/backend";

const LETTERS = "абвгдеёжзийклмнопрстуфхцчшщъыьэюяabcdefghijklmnopqrstuvwxyz";

let backend: TestBackend;
beforeAll(async () => {
  backend = await startTestBackend();
});
afterAll(() => backend.stop());

const get = (file: string) => fetch(`${backend.origin}/static/fonts/v1/${file}`);

// Fonts without a file of their own are left out.
it.each(TEXT_FONTS.flatMap(({ file }) => file ?? []))(
  "serves %s with both alphabets, beside its licence",
  async (file) => {
    // Composite glyphs are turned into simple ones, so that a letter built from others has
    // contours to count.
    const { cmap, glyf } = Font.create(await (await get(file)).arrayBuffer(), {
      type: "ttf",
      compound2simple: true,
    }).get();
    const hasOutline = (letter: string) => {
      const index = cmap[letter.charCodeAt(0)];
      // Glyph 0 is what a font shows for a missing character, so it doesn't count.
      return index !== undefined && index > 0 && glyf[index]!.contours.length > 0;
    };

    expect([...LETTERS, ...LETTERS.toUpperCase()].filter((letter) => !hasOutline(letter))).toEqual([]);
    expect(await (await get(file.replace(".ttf", ".OFL.txt"))).text()).toMatch(
      /SIL Open Font License,? Version 1\.1/i,
    );
  },
);

// The encoded slashes keep the client from resolving the dots before the request leaves.
it.each(["Other.ttf", "..%2F..%2Fpackage.json"])("knows no %s", async (file) => {
  expect((await get(file)).status).toBe(404);
});
