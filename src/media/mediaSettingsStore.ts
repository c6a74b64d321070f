import { getItem, setItem } from "../platform/keyValueStore";
import { create } from "../platform/store";
import { parseVoiceRate, type VoiceRate } from "./voiceRate";

const SAVE_TO_GALLERY_KEY = "media.saveToGallery";
const VOICE_RATE_KEY = "media.voiceRate";

/** These settings are the device's, not an account's. None of the actions fails. */
interface MediaSettingsState {
  saveToGallery: boolean;
  voiceRate: VoiceRate;
  hydrate(): Promise<void>;
  setSaveToGallery(saveToGallery: boolean): Promise<void>;
  setVoiceRate(voiceRate: VoiceRate): Promise<void>;
}

export const useMediaSettingsStore = create<MediaSettingsState>()((set) => ({
  saveToGallery: true,
  voiceRate: 1,

  async hydrate() {
    try {
      const [gallery, rate] = await Promise.all([getItem(SAVE_TO_GALLERY_KEY), getItem(VOICE_RATE_KEY)]);
      if (gallery === "true" || gallery === "false") set({ saveToGallery: gallery === "true" });
      set({ voiceRate: parseVoiceRate(rate) });
    } catch (error) {
      console.warn("[media] не удалось прочитать настройки медиа:", error);
    }
  },

  async setSaveToGallery(saveToGallery) {
    set({ saveToGallery });
    await setItem(SAVE_TO_GALLERY_KEY, String(saveToGallery)).catch((error) =>
      console.warn("[media] не удалось сохранить настройку saveToGallery:", error),
    );
  },

  async setVoiceRate(voiceRate) {
    set({ voiceRate });
    await setItem(VOICE_RATE_KEY, String(voiceRate)).catch((error) =>
      console.warn("[media] не удалось сохранить скорость голосовых:", error),
    );
  },
}));
