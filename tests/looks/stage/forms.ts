export const LANGUAGES = ["ru", "en"] as const;
const PALETTES = ["zuna", "console"] as const;
const SCHEMES = ["light", "dark"] as const;

export const PHONES = {
  small: { width: 360, height: 640, fontScale: 1.3 },
  regular: { width: 390, height: 844, fontScale: 1 },
};

export type Language = (typeof LANGUAGES)[number];

/** One of the ways in which a scene can look. */
export interface Form {
  palette: (typeof PALETTES)[number];
  scheme: (typeof SCHEMES)[number];
  language: Language;
  phone: keyof typeof PHONES;
}

/** These four stand on a scene's sheet. */
export const SHEET_FORMS: Form[] = [
  { palette: "zuna", scheme: "light", language: "ru", phone: "regular" },
  { palette: "zuna", scheme: "dark", language: "en", phone: "small" },
  { palette: "console", scheme: "light", language: "en", phone: "regular" },
  { palette: "console", scheme: "dark", language: "ru", phone: "small" },
];

/** All of these are inspected. The regular phone comes last, and the script goes on with it. */
export function formsIn(language: Language): Form[] {
  return (["small", "regular"] as const).flatMap((phone) =>
    PALETTES.flatMap((palette) => SCHEMES.map((scheme) => ({ palette, scheme, language, phone }))),
  );
}

export const formName = ({ palette, scheme, language, phone }: Form) =>
  `${palette} ${scheme} ${language} ${phone}`;
