import { getLanguage, resolveLanguage, setLanguage } from "../../foundation/i18n/translate";
import { getItem, setItem } from "../../platform/keyValueStore";
import { create } from "../../platform/store";
import { reloadAppConfig } from "../config/appConfigStore";
import { getDeviceLocale } from "../device/deviceLocale";

export const LANGUAGE_STORAGE_KEY = "app.language";

/** "auto" follows the device. */
export type LanguageChoice = "ru" | "en" | "auto";

interface LanguageState {
  choice: LanguageChoice;
  /** The language in force. */
  resolved: string;
  /** Rises with every newly applied language pack, so that the screens look their texts up again. */
  packRev: number;
  hydrate(): Promise<void>;
  setChoice(choice: LanguageChoice): void;
  bumpPackRev(): void;
}

let hydration: Promise<void> | undefined;
/** What the user has just picked wins over a stored choice that is still being read. */
let hasPicked = false;

async function loadChoice(): Promise<LanguageChoice> {
  const stored = await getItem(LANGUAGE_STORAGE_KEY).catch(() => null);
  return stored === "ru" || stored === "en" ? stored : "auto";
}

export const useLanguageStore = create<LanguageState>()((set, get) => {
  function apply(choice: LanguageChoice): void {
    const resolved = resolveLanguage(choice, getDeviceLocale().lang);
    setLanguage(resolved);
    set({ choice, resolved });
  }

  return {
    choice: "auto",
    resolved: getLanguage(),
    packRev: 0,
    hydrate() {
      hydration ??= loadChoice().then((choice) => {
        if (!hasPicked) apply(choice);
      });
      return hydration;
    },
    setChoice(choice) {
      hasPicked = true;
      apply(choice);
      setItem(LANGUAGE_STORAGE_KEY, choice).catch((error) =>
        console.warn("[language] выбор языка не сохранился:", error),
      );
      void reloadAppConfig();
    },
    bumpPackRev: () => set({ packRev: get().packRev + 1 }),
  };
});
