/*
 * Checks that vCard text is read into contacts despite folding, grouping and quoted-printable
 * names, that large malformed files are read within a time limit, and that a card written by
 * `toVcard` reads back with its name on one line.
 */
import { expect, it } from "vitest";
import { parseVcards, toVcard } from "./vcard";

/**
 * The empty last piece gives a closing line break, so cards can be put one after another.
 */
const card = (...lines: string[]) => ["BEGIN:VCARD", ...lines, "END:VCARD", ""].join("\r\n");

it.each([
  [
    "grouped and folded lines",
    card("N:Lee;Ann;;;", "FN:Ann", "  Lee", "item1.TEL;type=CELL:+1 555", "TEL;VALUE=uri:tel:+2"),
    { givenName: "Ann", familyName: "Lee", displayName: "Ann Lee", phoneNumbers: ["+1 555", "+2"] },
  ],
  [
    "a quoted-printable name broken inside a letter",
    card("N;CHARSET=UTF-8;ENCODING=QUOTED-PRINTABLE:;=D0=AF=D0=", "=BD;;;", "TEL;CELL:8900"),
    { givenName: "Ян", familyName: "", displayName: "Ян", phoneNumbers: ["8900"] },
  ],
])("reads %s", async (_, text, contact) => {
  expect(await parseVcards(text + text)).toEqual([contact, contact]);
});

it.each([
  ["cards that never end", "BEGIN:VCARD\n", ""],
  ["a quoted value that never ends", "=41=\n", "BEGIN:VCARD\nN;QUOTED-PRINTABLE:"],
])("half a megabyte of %s is read in a moment", async (_, piece, start) => {
  // `repeat` cuts the count to a whole number: a piece of 12 characters comes 41666 times.
  const file = start + piece.repeat(500_000 / piece.length);
  const startedAt = performance.now();
  await parseVcards(`${file}\nEND:VCARD\n${card("FN:Ann")}`);
  expect(performance.now() - startedAt).toBeLessThan(20_000);
});

it("a name from a peer cannot add lines to a card", async () => {
  // The line break turns into a space, so TEL:666 ends up in the name and not among the numbers.
  const [contact] = await parseVcards(toVcard("Ann; Lee\r\nTEL:666", ["+1"]));
  expect(contact).toMatchObject({ displayName: "Ann; Lee TEL:666", phoneNumbers: ["+1"] });
});
