import { create } from "../store";
import { isNode } from "./runtime";

/** These values override what the browser says of the window. */
export interface WindowSettings {
  width?: number;
  height?: number;
  fontScale: number;
  scheme?: "light" | "dark";
  reduceMotion?: boolean;
  insets?: { top: number; right: number; bottom: number; left: number };
}

const PHONE_IN_TESTS: WindowSettings = {
  width: 390,
  height: 844,
  fontScale: 1,
  scheme: "light",
  reduceMotion: false,
  insets: { top: 0, right: 0, bottom: 0, left: 0 },
};

/** The range of a phone's font size setting. */
const MIN_FONT_SCALE = 0.5;
const MAX_FONT_SCALE = 3;

/** The size of a page's text in a browser whose user has not chosen another. */
const USUAL_FONT_SIZE = 16;

export const useWindowSettings = create<WindowSettings>()(() =>
  isNode ? PHONE_IN_TESTS : { fontScale: chosenFontScale() },
);

/** The address can ask for a scale. Otherwise it is that of the text size in the browser's settings. */
function chosenFontScale(): number {
  const asked = Number(new URLSearchParams(location.search).get("fontScale"));
  const scale =
    asked || Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / USUAL_FONT_SIZE;
  return Math.min(Math.max(scale, MIN_FONT_SCALE), MAX_FONT_SCALE);
}
