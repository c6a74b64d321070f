import { t } from "../../../foundation/i18n/translate";
import { syncLangpack } from "../../../session/language/langpack";
import { type LanguageChoice, useLanguageStore } from "../../../session/language/languageStore";

export const LANGUAGE_CHOICES: readonly LanguageChoice[] = ["auto", "ru", "en"];

/** A language goes by its own name, so that its speakers find it whatever the app speaks now. */
export function languageLabel(choice: LanguageChoice): string {
  if (choice === "ru") return "Русский";
  if (choice === "en") return "English";
  return t("settings.language.auto");
}

export function applyLanguage(choice: LanguageChoice): void {
  useLanguageStore.getState().setChoice(choice);
  void syncLangpack(useLanguageStore.getState().resolved, { force: true });
}
