import { profile } from "../profile";
import { isNode } from "../runtime";

/** What the page must know of a phone's look before the app, which keeps the real settings, has loaded. */
export interface PageLook {
  language: string;
  dark: boolean;
  /** `dark` is the system's choice, which may be another by the next start. */
  asSystem: boolean;
  squareCorners: boolean;
}

// In localStorage, which alone can be read before the first paint, and tells the desk around a phone of a change.
const KEY = `look:${profile}`;

function storedLook(): string | null {
  try {
    return localStorage.getItem(KEY);
  } catch (error) {
    console.warn("[platform] the browser refuses to keep anything:", error);
    return null;
  }
}

/** Its files are then in the browser's cache. */
export function hasPhoneRunBefore(): boolean {
  return storedLook() !== null;
}

/** The browser's own, for a phone that has not run yet. */
export function lastLook(): PageLook {
  const isSystemDark = matchMedia("(prefers-color-scheme: dark)").matches;
  const stored = storedLook();
  if (stored === null) {
    const language = navigator.language.startsWith("ru") ? "ru" : "en";
    return { language, dark: isSystemDark, asSystem: true, squareCorners: false };
  }
  const [language = "en", scheme, corners, chooser] = stored.split(" ");
  const asSystem = chooser === "system";
  const dark = asSystem ? isSystemDark : scheme === "dark";
  return { language, dark, asSystem, squareCorners: corners === "square" };
}

export function wearLook({ language, dark, squareCorners }: PageLook): void {
  const page = document.documentElement;
  page.lang = language;
  page.dataset.scheme = dark ? "dark" : "light";
  page.toggleAttribute("data-square-corners", squareCorners);
}

/** Puts the changes on the page, and notes its look for the next start. */
export function keepLook(changes: Partial<PageLook>): void {
  if (isNode) return;
  const look = { ...lastLook(), ...changes };
  wearLook(look);
  const words = [
    look.language,
    // Also where the system chooses: only a changed text tells the desk around the phone to follow.
    look.dark ? "dark" : "light",
    look.squareCorners ? "square" : "round",
    look.asSystem ? "system" : "user",
  ];
  try {
    localStorage.setItem(KEY, words.join(" "));
  } catch (error) {
    console.warn("[platform] look not kept:", error);
  }
}
