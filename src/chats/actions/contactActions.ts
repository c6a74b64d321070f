import { errorCodeOf } from "../../foundation/errors/errorBody";
import { ApiErrorCode } from "../../wire/errors";
import { type ContactsApi, contactsApi } from "../contacts/contactsApi";
import { useContactsStore } from "../contacts/contactsStore";

export interface ContactActionsPorts {
  api: ContactsApi;
  refreshContacts(): Promise<void>;
  markBlockedStale(): void;
}

export type ContactActions = ReturnType<typeof createContactActions>;

export function isAlreadyContactedError(code: string | undefined): boolean {
  return code === ApiErrorCode.ContactAlreadyExists || code === ApiErrorCode.ContactRequestPending;
}

/** No action edits the lists: each has them read again from the server. */
export function createContactActions({ api, refreshContacts, markBlockedStale }: ContactActionsPorts) {
  const reload = () =>
    refreshContacts().catch((error) => console.warn("[contacts] список не перечитан, догонит поток:", error));

  return {
    async invite(userId: string): Promise<void> {
      try {
        await api.addContact(userId);
      } catch (error) {
        // If the person is a contact already, the local lists that offered the invitation are out of date.
        if (isAlreadyContactedError(errorCodeOf(error))) await reload();
        throw error;
      }
      await reload();
    },
    accept: (userId: string) => api.acceptContact(userId).then(reload),
    /** Declines a received request, and withdraws a sent one. */
    reject: (userId: string) => api.rejectContact(userId).then(reload),
    remove: (userId: string) => api.deleteContacts([userId]).then(reload),
    block: (userId: string) => api.block(userId).then(markBlockedStale).then(reload),
    unblock: (userId: string) => api.unblock(userId).then(reload),
  };
}

export const contactActions = createContactActions({
  api: contactsApi,
  refreshContacts: () => useContactsStore.getState().refreshAfterChange(),
  markBlockedStale: () => useContactsStore.getState().markBlockedStale(),
});
