import type { Empty, Get } from "./method";

export interface LanguagePackDifference {
  version: number;
  /** When it is not the version that was asked from, `strings` is the whole pack. */
  fromVersion: number;
  strings: Record<string, string>;
  deleted: string[];
}

export interface LangpackMethods {
  "langpack.getDifference": Get<{ lang: string; fromVersion: number }, LanguagePackDifference>;
  "langpack.getLanguages": Get<Empty, { lang: string }[]>;
}
