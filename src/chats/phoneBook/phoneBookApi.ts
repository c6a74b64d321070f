import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";

export function createPhoneBookApi({ post }: ApiTransport) {
  return {
    /** A null hash starts a chain; the hash of each answer goes with the next batch. */
    importContacts: (importHash: string | null, contacts: string[]) =>
      post("/api/contacts.importContacts", { importHash, contacts }),
    confirmImport: (importHash: string) => post("/api/contacts.confirmImport", { importHash }),
    /** Makes the server forget every number that was uploaded. */
    revokeConsent: () => post("/api/contacts.resetSaved"),
  };
}

export const phoneBookApi = createPhoneBookApi(apiTransport);
