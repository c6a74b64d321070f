import { nothing, nothingLater, nothingToStop, type ReadableStore, type Stop, unchanging } from "./defaults";

export type PhoneBookSyncOutcome = "skipped" | "no-permission" | "empty" | "synced" | "failed";

export type ProfileLinkResult = { kind: "found"; userId: string } | { kind: "notFound" | "failed" };

/** Contacts, the phone book, the service chat and profiles. */
export interface PeoplePorts {
  contactsStore: ReadableStore<{ incoming: readonly unknown[] }>;
  hydrateContacts(): Promise<void>;
  refreshContacts(): Promise<void>;

  /** Reads the time of the last upload and the upload switch. */
  loadPhoneBook(): Promise<void>;
  hydratePhoneBook(): Promise<void>;
  shouldSyncPhoneBook(): boolean;
  /** Never rejects. */
  syncPhoneBook(options: { interactive: boolean }): Promise<PhoneBookSyncOutcome>;

  contactsDisclosurePrompt: ReadableStore<{ visible: boolean }>;
  registerContactsDisclosureHost(): Stop;
  answerContactsDisclosure(answer: boolean): void;

  hydrateServiceChat(): Promise<void>;
  refreshServiceChat(): Promise<void>;

  /** Undefined when nothing can name chats. */
  chatTitleFor(conversationId: string): string | undefined;

  startProfileLinkListener(): Stop;
  resolveProfileLink(userName: string): Promise<ProfileLinkResult>;
  refreshPhonePayment(): Promise<void>;
  emitPaymentSignal(): void;
}

export const quietPeople: PeoplePorts = {
  contactsStore: unchanging({ incoming: [] }),
  hydrateContacts: nothingLater,
  refreshContacts: nothingLater,

  loadPhoneBook: nothingLater,
  hydratePhoneBook: nothingLater,
  shouldSyncPhoneBook: () => false,
  syncPhoneBook: async () => "skipped",

  contactsDisclosurePrompt: unchanging({ visible: false }),
  registerContactsDisclosureHost: nothingToStop,
  answerContactsDisclosure: nothing,

  hydrateServiceChat: nothingLater,
  refreshServiceChat: nothingLater,

  chatTitleFor: nothing,

  startProfileLinkListener: nothingToStop,
  resolveProfileLink: async () => ({ kind: "failed" }),
  refreshPhonePayment: nothingLater,
  emitPaymentSignal: nothing,
};
