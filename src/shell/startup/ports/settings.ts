import type { ComponentType } from "react";
import { nothing, nothingLater, type ReadableStore } from "./defaults";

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

export interface PremiumView {
  visible: boolean;
  active: boolean;
  validUntilMs?: number;
  /** The key of the text that tells where an active premium came from. */
  sourceKey?: string;
  /** Set only where the payment cabinet may be opened. */
  action?: "connect" | "extend";
  /** The server offers ways to pay that this version does not know. */
  unsupported: boolean;
}

export interface Premium {
  view: PremiumView;
  busy: boolean;
  openCabinet(): Promise<void>;
}

/** What the settings show and change in the features. While an optional member is absent, no page offers it. */
export interface SettingsPorts {
  phoneBook?: PhoneBookPort;
  /** Resolves when no upload of the phone book runs. Never rejects. */
  whenPhoneBookUploadEnded(): Promise<void>;
  mediaSettingsStore?: ReadableStore<MediaSettingsState>;
  /** Asks for the ways to pay only while `enabled`. */
  usePremium(enabled?: boolean): Premium;
  premiumStatusLine(view: PremiumView): string | undefined;
  MoodSwitchSheet?: ComponentType<{ visible: boolean; onClose(): void; onAdd(): void }>;
}

const NO_PREMIUM: Premium = {
  view: { visible: false, active: false, unsupported: false },
  busy: false,
  openCabinet: nothingLater,
};

export const quietSettings: SettingsPorts = {
  phoneBook: undefined,
  whenPhoneBookUploadEnded: nothingLater,
  mediaSettingsStore: undefined,
  usePremium: () => NO_PREMIUM,
  premiumStatusLine: nothing,
  MoodSwitchSheet: undefined,
};
