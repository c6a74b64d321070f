import type { ReadableStore } from "./defaults";

export interface MediaSettingsState {
  saveToGallery: boolean;
  setSaveToGallery(save: boolean): void;
}

/** What the settings show and change in the features. While an optional member is absent, no page offers it. */
export interface SettingsPorts {
  mediaSettingsStore?: ReadableStore<MediaSettingsState>;
}

export const quietSettings: SettingsPorts = {
  mediaSettingsStore: undefined,
};
