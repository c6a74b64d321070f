/*
 * Keeps the media settings in a store for the screens and in lasting storage through keepSetting.
 * The setters do not touch the state themselves: they pass the change to keepSetting, whose
 * callback sets it.
 */
import { keepSetting } from "../foundation/settings";
import { create } from "../platform/store";
import { parseVoiceRate, type VoiceRate } from "./voiceRate";

/** These settings are the device's, not an account's. */
interface MediaSettingsState {
  saveToGallery: boolean;
  voiceRate: VoiceRate;
  setSaveToGallery(saveToGallery: boolean): void;
  setVoiceRate(voiceRate: VoiceRate): void;
}

export const useMediaSettingsStore = create<MediaSettingsState>()((set) => {
  // Only a stored false switches the export off; with nothing stored it is on.
  const gallery = keepSetting(
    "media.saveToGallery",
    (stored) => stored !== false,
    (saveToGallery) => set({ saveToGallery }),
  );
  const rate = keepSetting("media.voiceRate", parseVoiceRate, (voiceRate) => set({ voiceRate }));
  return {
    saveToGallery: gallery.known,
    voiceRate: rate.known,
    setSaveToGallery: (saveToGallery) => void gallery.change(() => saveToGallery),
    setVoiceRate: (voiceRate) => void rate.change(() => voiceRate),
  };
});
