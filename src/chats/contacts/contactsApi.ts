/*
 * Turns each contact operation into a call of the server's API over a transport that the caller
 * supplies. Reads go out through get or post, while the operations that alter contacts or blocks
 * go through postUntilAnswered and are wrapped in change. A new operation that alters something
 * should follow the second pattern.
 */
import { inputUser, inputUsers } from "../../session/account/inputUser";
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import { change } from "../../session/transport/pts";
import type { IsoTime } from "../../wire/records";

export const DEFAULT_BLOCKED_PAGE_SIZE = 20;
const DEFAULT_SEARCH_LIMIT = 20;

/** The offsets are those that the previous page gave. */
export interface BlockedPageRequest {
  offsetDate?: IsoTime | null;
  offsetId?: string | null;
  limit?: number;
}

export type ContactsApi = ReturnType<typeof createContactsApi>;

export function createContactsApi({ get, post, postUntilAnswered }: ApiTransport) {
  return {
    search: (q: string, limit = DEFAULT_SEARCH_LIMIT) => post("/api/contacts.search", { q, limit }),
    getRelation: (userId: string) => get("/api/contacts.getRelation", { params: { userId } }),
    resolveUsername: (userName: string) => get("/api/contacts.resolveUsername", { params: { userName } }),
    getContacts: () => get("/api/contacts.getContacts"),
    getRequests: () => get("/api/contacts.getRequests"),
    // A first page needs no argument: the request then carries only a limit of 20. The offsets of
    // a previous page may be null, and these become undefined, so they are passed on in the same
    // form as absent ones.
    getBlocked: ({ offsetDate, offsetId, limit = DEFAULT_BLOCKED_PAGE_SIZE }: BlockedPageRequest = {}) =>
      get("/api/contacts.getBlocked", {
        params: { offsetDate: offsetDate ?? undefined, offsetId: offsetId ?? undefined, limit },
      }),

    addContact: (userId: string) =>
      change(postUntilAnswered("/api/contacts.addContact", { id: inputUser(userId) })),
    acceptContact: (userId: string) =>
      change(postUntilAnswered("/api/contacts.acceptContact", { id: inputUser(userId) })),
    /** Declines a received request, and withdraws a sent one. */
    rejectContact: (userId: string) =>
      change(postUntilAnswered("/api/contacts.rejectContact", { id: inputUser(userId) })),
    // Takes many ids in one request, so the id field holds the result of inputUsers here and that
    // of inputUser in the other changes.
    deleteContacts: (userIds: readonly string[]) =>
      change(postUntilAnswered("/api/contacts.deleteContacts", { id: inputUsers(userIds) })),
    block: (userId: string) => change(postUntilAnswered("/api/contacts.block", { id: inputUser(userId) })),
    unblock: (userId: string) =>
      change(postUntilAnswered("/api/contacts.unblock", { id: inputUser(userId) })),
  };
}

export const contactsApi = createContactsApi(apiTransport);
