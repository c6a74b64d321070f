/*
 * Draws the path back into a grid and compares it with a code made directly by the QR library.
 */
import qrcode from "qrcode-generator";
import { expect, it } from "vitest";
import { qrMatrix } from "./qrMatrix";

it("the path covers exactly the dark modules of the text's UTF-8 code", () => {
  const expected = qrcode(0, "M");
  expected.addData(Buffer.from("zuna://u/аня").toString("latin1"));
  expected.make();

  const { size, path } = qrMatrix("zuna://u/аня");
  const drawn = Array.from({ length: size }, () => Array<boolean>(size).fill(false));
  // `\1` demands that each run close at the column where it began.
  for (const [, x, y, length] of path.matchAll(/M(\d+) (\d+)h(\d+)v1H\1z/g)) {
    drawn[Number(y)]?.fill(true, Number(x), Number(x) + Number(length));
  }
  expect(size).toBe(expected.getModuleCount());
  expect(drawn).toEqual(drawn.map((row, y) => row.map((_, x) => expected.isDark(y, x))));
});
