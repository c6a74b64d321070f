import type { ComponentType } from "react";
import { nothingLater, type ReadableStore } from "./defaults";

export type ContactsAccess = "granted" | "blocked" | "unavailable" | "denied";

export interface PhoneBookState {
  syncEnabled: boolean;
  isSyncing: boolean;
  setSyncEnabled(enabled: boolean): void;
  setLastSyncAt(ms: number): void;
}

export interface PhoneBookPort {
  store: ReadableStore<PhoneBookState>;
  /** Never asks the user. */
  contactsAccess(): Promise<ContactsAccess>;
  requestContactsPermission(options: { interactive: boolean }): Promise<boolean>;
  /** Makes the server forget every number that was uploaded. */
  revokeConsent(): Promise<unknown>;
}

export interface MediaSettingsState {
  saveToGallery: boolean;
  setSaveToGallery(save: boolean): void;
}

/** What the settings show and change in the features. While an optional member is absent, no page offers it. */
export interface SettingsPorts {
  phoneBook?: PhoneBookPort;
  /** Resolves when no upload of the phone book runs. Never rejects. */
  whenPhoneBookUploadEnded(): Promise<void>;
  mediaSettingsStore?: ReadableStore<MediaSettingsState>;
  MoodSwitchSheet?: ComponentType<{ visible: boolean; onClose(): void; onAdd(): void }>;
}

export const quietSettings: SettingsPorts = {
  phoneBook: undefined,
  whenPhoneBookUploadEnded: nothingLater,
  mediaSettingsStore: undefined,
  MoodSwitchSheet: undefined,
};
