export const SUPPORTED_LANGUAGES = ["ru", "en"] as const;
export type SupportedLanguage = (typeof SUPPORTED_LANGUAGES)[number];

/** The texts of one language by their dotted keys. */
export type Bundle = Readonly<Record<string, string>>;

/** Texts laid over a bundle. Null withdraws a text, so that the next language answers for it. */
export type Overrides = Readonly<Record<string, string | null>>;
