/*
 * Checks a limit of 12: seven characters from the start, the dots, four from the end.
 */
import { expect, it } from "vitest";
import { shortenedName } from "./fileNames";

it.each([
  ["plan.pdf", "plan.pdf"],
  ["Договор аренды, подписан.pdf", "Договор….pdf"],
])("shortens %s between its beginning and its ending", (name, short) => {
  expect(shortenedName(name, 12)).toBe(short);
});
