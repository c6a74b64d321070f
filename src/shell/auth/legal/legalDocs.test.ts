/*
 * Checks how an address template and a language turn into a link, or into none.
 */
import { expect, it } from "vitest";
import { legalDocUrl } from "./legalDocs";

// " RU_by" is trimmed, lowercased and cut to "ru"; "uk" falls back to English. An http address or
// a blank one gives undefined.
it.each([
  ["https://z.test/{lang}/terms?hl={lang}", "ru-RU", "https://z.test/ru/terms?hl=ru"],
  ["https://z.test/{lang}", " RU_by", "https://z.test/ru"],
  ["https://z.test/{lang}", "uk", "https://z.test/en"],
  ["  https://z.test/terms ", "ru", "https://z.test/terms"],
  ["http://z.test/{lang}", "ru", undefined],
  [" ", "ru", undefined],
  [undefined, "ru", undefined],
])("the legal document %j in %j is at %j", (template, language, url) => {
  expect(legalDocUrl(template, language)).toBe(url);
});
