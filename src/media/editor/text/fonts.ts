export interface TextFont {
  id: string;
  /** The name, the family and the file are null for the font that the app brings along. */
  name: string | null;
  family: string | null;
  file: string | null;
  weight: number;
}

export const DEFAULT_TEXT_FONT = "system";

export const SYSTEM_FONT: TextFont = {
  id: DEFAULT_TEXT_FONT,
  name: null,
  family: null,
  file: null,
  weight: 700,
};

function hosted(id: string, name: string, file: string, weight = 400): TextFont {
  return { id, name, family: `Zuna ${name}`, file, weight };
}

export const TEXT_FONTS: readonly TextFont[] = [
  SYSTEM_FONT,
  hosted("rubikBubbles", "Rubik Bubbles", "RubikBubbles-Regular.ttf"),
  hosted("russoOne", "Russo One", "RussoOne-Regular.ttf"),
  hosted("lobster", "Lobster", "Lobster-Regular.ttf"),
  hosted("caveat", "Caveat", "Caveat-Bold.ttf", 700),
  hosted("comfortaa", "Comfortaa", "Comfortaa-Bold.ttf", 700),
  hosted("ptMono", "PT Mono", "PTMono-Regular.ttf"),
  hosted("marckScript", "Marck Script", "MarckScript-Regular.ttf"),
];

/** A cached file is never asked for again, so changed files need a new version. */
const FONT_FILES_VERSION = "v1";

export function textFont(id: string): TextFont {
  return TEXT_FONTS.find((font) => font.id === id) ?? SYSTEM_FONT;
}

const withoutEndSlashes = (address: string) => address.replace(/\/+$/, "");

export function photoEditFontsBase(configured: string, apiBase: string): string {
  return withoutEndSlashes(configured.trim() || `${withoutEndSlashes(apiBase)}/static/fonts`);
}

export function fontFileUrl(base: string, file: string): string {
  return `${withoutEndSlashes(base)}/${FONT_FILES_VERSION}/${file}`;
}

export const fontCacheName = (file: string) => `${FONT_FILES_VERSION}-${file}`;
