import type { TextKey } from "./bundles";
import { type Bundle, type Overrides, SUPPORTED_LANGUAGES } from "./languages";
import { stampOf } from "./stamp";
import { applyPlaceholders, applyPlurals, type TextParams } from "./template";

const baseBundles = new Map<string, Bundle>();
const overridesByLanguage = new Map<string, Overrides>();
/** Base texts and overrides are merged whenever either changes, because `t` runs at every render. */
const merged = new Map<string, ReadonlyMap<string, string | null>>();
let currentLanguage = "ru";
let stamp: string | undefined;

/**
 * The text in the current language, else in English, else in Russian. A key of the bundles always has
 * a text; any other key may give undefined (never the key), and its caller brings a fallback.
 */
export function t(key: TextKey, params?: TextParams): string;
export function t(key: string, params?: TextParams): string | undefined;
export function t(key: string, params: TextParams = {}): string | undefined {
  const text = lookUp(currentLanguage, key) ?? lookUp("en", key) ?? lookUp("ru", key);
  if (!text?.includes("{")) return text;
  return applyPlaceholders(applyPlurals(text, params, currentLanguage), params);
}

function lookUp(language: string, key: string): string | undefined {
  return merged.get(language)?.get(key) ?? undefined;
}

export function getLanguage(): string {
  return currentLanguage;
}

export function setLanguage(language: string): void {
  currentLanguage = merged.has(language) ? language : "en";
}

export function isKnownLanguage(language: string): boolean {
  return merged.has(language) || SUPPORTED_LANGUAGES.some((supported) => supported === language);
}

/** `choice` is a language code, or "auto" for the device's. */
export function resolveLanguage(choice: string, deviceLanguage?: string): string {
  const wanted = choice === "auto" ? deviceLanguage : choice;
  return wanted !== undefined && isKnownLanguage(wanted) ? wanted : "en";
}

export function registerBaseBundle(language: string, bundle: Bundle): void {
  baseBundles.set(language, bundle);
  stamp = undefined;
  rebuild(language);
}

export function hasBaseBundle(language: string): boolean {
  return baseBundles.has(language);
}

/** Replaces the language's earlier overrides as a whole. */
export function setOverrides(language: string, overrides: Overrides): void {
  overridesByLanguage.set(language, overrides);
  rebuild(language);
}

/** Adds texts that last until the language's base bundle or overrides next change. */
export function mergeBundle(language: string, texts: Overrides): void {
  merged.set(language, new Map([...(merged.get(language) ?? []), ...Object.entries(texts)]));
}

/**
 * The stamp changes with any bundled text, so a language pack that was stored for other texts can be
 * recognised.
 */
export function bundleStamp(): string {
  stamp ??= stampOf(baseBundles);
  return stamp;
}

function rebuild(language: string): void {
  const layers = [baseBundles.get(language), overridesByLanguage.get(language)];
  merged.set(language, new Map(layers.flatMap((layer) => Object.entries(layer ?? {}))));
}
