import { quietly } from "../../foundation/async/quietly";
import { getLanguage, resolveLanguage, setLanguage } from "../../foundation/i18n/translate";
import { keepValue } from "../../foundation/keepValue";
import { deviceItem } from "../../foundation/places";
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
  /** Applies the stored choice. Until that can be read, the device's language is in force. */
  hydrate(): Promise<void>;
  setChoice(choice: LanguageChoice): void;
  bumpPackRev(): void;
}

const parseChoice = (stored: unknown): LanguageChoice =>
  stored === "ru" || stored === "en" ? stored : "auto";

export const useLanguageStore = create<LanguageState>()((set, get) => {
  function apply(choice: LanguageChoice): void {
    const resolved = resolveLanguage(choice, getDeviceLocale().lang);
    setLanguage(resolved);
    set({ choice, resolved });
  }

  const kept = keepValue(deviceItem(LANGUAGE_STORAGE_KEY), parseChoice, apply);
  let hydration: Promise<void> | undefined;

  return {
    choice: kept.known,
    resolved: getLanguage(),
    packRev: 0,
    hydrate() {
      hydration ??= quietly(kept.read()).then(() => apply(kept.known));
      return hydration;
    },
    setChoice(choice) {
      void kept.change(() => choice);
      void reloadAppConfig();
    },
    bumpPackRev: () => set({ packRev: get().packRev + 1 }),
  };
});
