/*
 * Describes what the shell needs from the phone book, the service chat and profile links, with a
 * default set for when none is bound. The defaults agree with each other: no sync is due, and a
 * sync asked for anyway is "skipped".
 */
import { nothing, nothingLater, nothingToStop, type ReadableStore, type Stop, unchanging } from "./defaults";

export type PhoneBookSyncOutcome = "skipped" | "no-permission" | "empty" | "synced" | "failed";

/**
 * userId exists only on "found", so kind has to be checked first.
 */
export type ProfileLinkResult = { kind: "found"; userId: string } | { kind: "notFound" | "failed" };

/** The phone book, the service chat and profiles. */
export interface PeoplePorts {
  /** Reads the time of the last upload and the upload switch. */
  loadPhoneBook(): Promise<void>;
  hydratePhoneBook(): Promise<void>;
  shouldSyncPhoneBook(): boolean;
  /** Never rejects. */
  syncPhoneBook(options: { interactive: boolean }): Promise<PhoneBookSyncOutcome>;

  /**
   * The default store never changes, so the prompt stays hidden.
   */
  contactsDisclosurePrompt: ReadableStore<{ visible: boolean }>;
  registerContactsDisclosureHost(): Stop;
  answerContactsDisclosure(answer: boolean): void;

  hydrateServiceChat(): Promise<void>;
  refreshServiceChat(): Promise<void>;

  startProfileLinkListener(): Stop;
  resolveProfileLink(userName: string): Promise<ProfileLinkResult>;
}

export const quietPeople: PeoplePorts = {
  loadPhoneBook: nothingLater,
  hydratePhoneBook: nothingLater,
  shouldSyncPhoneBook: () => false,
  syncPhoneBook: async () => "skipped",

  contactsDisclosurePrompt: unchanging({ visible: false }),
  registerContactsDisclosureHost: nothingToStop,
  answerContactsDisclosure: nothing,

  hydrateServiceChat: nothingLater,
  refreshServiceChat: nothingLater,

  startProfileLinkListener: nothingToStop,
  // "failed" rather than "notFound", since nothing was looked up.
  resolveProfileLink: async () => ({ kind: "failed" }),
};
