/*
 * Checks the real text files rather than made-up samples. One test calls `t` with no registration
 * of its own; the others build bundles straight from the JSON families and collect offending keys,
 * codes or texts, so a failure names what is wrong.
 */
import { readdirSync } from "node:fs";
import { describe, expect, it } from "vitest";
import { ApiErrorCode } from "../../wire/errors";
import { bundleOf } from "./bundles";
import { SUPPORTED_LANGUAGES } from "./languages";
import { applyPlaceholders, applyPlurals } from "./template";
import { t } from "./translate";

/**
 * Sorted and without repeats, so word order in a translation does not matter: "{n, plural, one{#
 * day} other{# days}} of {who}" gives n and who.
 */
const parametersOf = (text = "") =>
  [...new Set([...text.matchAll(/\{(\w+)(?:\}|,\s*plural)/g)].map(([, name]) => name))].sort();

describe("the base bundles", () => {
  it("stand registered, in Russian, before a test begins", () => {
    expect(t("streak.card.days", { n: 22 })).toBe("22 дня подряд");
  });

  it("hold every family's file, and no key outside its family", () => {
    const files = readdirSync(new URL("texts", import.meta.url));
    const families = new Set(Object.keys(bundleOf("ru")).map((key) => `${key.split(".")[0]}.json`));
    expect([...families].sort()).toEqual(files.sort());
  });

  it("have a text for every error code that the client names", () => {
    expect(Object.values(ApiErrorCode).filter((code) => !t(`errors.${code}`))).toEqual([]);
  });

  it("ask for the same parameters in both languages", () => {
    const [ru, en] = [bundleOf("ru"), bundleOf("en")];
    const differing = Object.keys(ru).filter(
      (key) => `${parametersOf(ru[key])}` !== `${parametersOf(en[key])}`,
    );
    expect(differing).toEqual([]);
  });

  it.each(SUPPORTED_LANGUAGES)("leave no text of %s empty or with a brace once it is filled", (language) => {
    const broken = Object.values(bundleOf(language)).filter((text) => {
      // The 5 must be a number, since a plural block given text stays whole and would fail by its
      // braces.
      const params = Object.fromEntries(parametersOf(text).map((name) => [name, 5]));
      return /^$|[{}]/.test(applyPlaceholders(applyPlurals(text, params, language), params));
    });
    expect(broken).toEqual([]);
  });
});
