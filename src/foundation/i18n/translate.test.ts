/*
 * Tests the translator's lookup order, its choice of language and its stamp. The translator keeps
 * its bundles, overrides and current language in module variables, so every test works on a newly
 * imported copy that starts in Russian with nothing registered.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";

let core: typeof import("./translate");

beforeEach(async () => {
  // Without the reset, the import would return the cached module with the state of the test
  // before.
  vi.resetModules();
  core = await import("./translate");
});

describe("looking up a text", () => {
  beforeEach(() => {
    core.registerBaseBundle("ru", {
      both: "оба",
      empty: "",
      onlyRussian: "{who}: {n, plural, one{# день} few{# дня} other{# дней}}",
    });
    core.registerBaseBundle("en", { both: "both", empty: "not empty" });
  });

  it.each(["missing", "constructor"])("gives nothing for the key %s", (key) => {
    expect(core.t(key)).toBeUndefined();
  });

  // An empty text must not fall through to English, which has "not empty" for this key.
  it("takes an empty text for a text", () => {
    expect(core.t("empty")).toBe("");
  });

  it("reads a text of another language by the current language's plural rule", () => {
    expect(core.t("onlyRussian", { who: "Аня", n: 2 })).toBe("Аня: 2 дня");
    core.setLanguage("en");
    // 2 is "few" in Russian but "other" in English, hence the form with "дней".
    expect(core.t("onlyRussian", { who: "Аня", n: 2 })).toBe("Аня: 2 дней");
  });

  it("answers in English for a text that the overrides withdraw", () => {
    core.setOverrides("ru", { both: null });
    expect(core.t("both")).toBe("both");
  });

  it("keeps overrides across a new base bundle, until the next overrides replace them all", () => {
    core.setOverrides("ru", { both: "два", added: "новый" });
    core.registerBaseBundle("ru", { both: "пара" });
    core.mergeBundle("ru", { passing: "на время" });
    // A function, so that the texts are looked up anew after the overrides change.
    const texts = () => ["both", "added", "passing"].map((key) => core.t(key));
    expect(texts()).toEqual(["два", "новый", "на время"]);
    core.setOverrides("ru", {});
    expect(texts()).toEqual(["пара", undefined, undefined]);
  });
});

describe("choosing the language", () => {
  it.each([
    ["auto", "ru", "ru"],
    ["auto", "uk", "en"],
    ["auto", undefined, "en"],
    ["de", "ru", "en"],
    ["ru", "en", "ru"],
  ])("resolves %s on a device in %s to %s", (choice, device, language) => {
    expect(core.resolveLanguage(choice, device)).toBe(language);
  });

  // Russian is a supported language, but `setLanguage` asks for registered texts, and here there
  // are none.
  it("turns to English for a language that has no texts", () => {
    core.setLanguage("ru");
    expect(core.getLanguage()).toBe("en");
  });
});

describe("the bundle stamp", () => {
  it("follows the base bundles and ignores overrides", () => {
    // With no bundle the hash loop never runs, so this is the bare offset basis in base 36.
    expect(core.bundleStamp()).toBe("ztntfp");
    core.setOverrides("en", { a: "c" });
    core.registerBaseBundle("en", { a: "b" });
    expect(core.bundleStamp()).toBe("1bgj9jx");
  });

  // Russian is registered first yet hashed after "en", and "Z" goes before "b", as a locale's
  // order would not have it.
  it("hashes whole UTF-16 units, with languages and keys in code unit order", () => {
    core.registerBaseBundle("ru", { b: "я", Z: "📷" });
    core.registerBaseBundle("en", { b: "I" });
    expect(core.bundleStamp()).toBe("cs6jsg");
  });
});
