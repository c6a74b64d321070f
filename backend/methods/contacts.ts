/*
 * Serves the requests about contacts: reading the lists, finding people, changing a relation and
 * importing a phone book. Lists of contacts and of requests come with the cards of the users they
 * mention, so a client can show them without asking again. The single relation changes share one
 * builder, relationChange, and differ only in the function that it is given.
 */
import type { ContactsMethods } from "../../src/wire/contacts";
import { accountOf, findByUserName, resolveUser } from "../accounts/accounts";
import { cardOf, cardsOf } from "../accounts/cards";
import type { Backend } from "../backend";
import { blockedPage, contactEntries, entriesOf, searchUsers } from "../contacts/lists";
import { confirmImport, forgetPhoneBook, importBatch } from "../contacts/phoneBook";
import {
  acceptContact,
  block,
  rejectContact,
  relationTo,
  removeContact,
  requestContact,
  unblock,
} from "../contacts/relations";
import {
  id,
  inputUser,
  list,
  nothing,
  nullable,
  object,
  optional,
  positive,
  queryInteger,
  text,
  time,
} from "../core/checks";
import { refuse } from "../core/refusal";
import { e164 } from "../phoneChecks/numbers";
import type { Account } from "../state/account";
import { withPts } from "../updates/log";
import type { Served } from "./empty";
import type { Method } from "./method";

/**
 * Builds a whole method around one change of relation. The type is that of contacts.addContact, so
 * another name can use it only while its input and answer have the same shape. The other user is
 * resolved before the change runs, and withPts is called after it.
 */
function relationChange(
  change: (backend: Backend, self: Account, other: Account) => void,
): Method<"contacts.addContact"> {
  return {
    verb: "POST",
    input: object({ id: inputUser }),
    run(caller, input) {
      change(caller.backend, caller.account, resolveUser(caller, input.id));
      return withPts(caller);
    },
  };
}

/**
 * Served leaves out the names that empty.ts answers, so the compiler asks here for the remaining
 * ones.
 */
export const contactsMethods: Served<ContactsMethods> = {
  "contacts.getContacts": {
    verb: "GET",
    conditional: true,
    input: nothing,
    run: (caller) => ({
      contacts: contactEntries(caller),
      users: cardsOf(caller.backend, caller.account.contacts.keys(), caller.account),
    }),
  },
  "contacts.getRequests": {
    verb: "GET",
    conditional: true,
    input: nothing,
    run: ({ backend, account }) => ({
      incoming: entriesOf(account.incomingRequests),
      outgoing: entriesOf(account.outgoingRequests),
      users: cardsOf(
        backend,
        [...account.incomingRequests.keys(), ...account.outgoingRequests.keys()],
        account,
      ),
    }),
  },
  "contacts.getRelation": {
    verb: "GET",
    input: object({ userId: id }),
    run({ backend, account }, { userId }) {
      // Going through accountOf means that the relation is worked out for an account that was
      // looked up, not for a raw id from the query.
      const type = relationTo(account, accountOf(backend, userId).id);
      // Both permissions hang on this one test: contactRelationContact gives true for messages and
      // calls, and any other relation gives false for both.
      const isContact = type === "contactRelationContact";
      return { type: "contacts.relation", relation: { type }, canMessage: isContact, canCall: isContact };
    },
  },
  "contacts.getBlocked": {
    verb: "GET",
    input: object({ offsetDate: optional(time), offsetId: optional(id), limit: queryInteger }),
    run: blockedPage,
  },
  "contacts.search": {
    verb: "POST",
    input: object({ q: text, limit: positive }),
    run: (caller, { q, limit }) => ({ users: searchUsers(caller, q, limit) }),
  },
  "contacts.resolveUsername": {
    verb: "GET",
    input: object({ userName: text }),
    // A name that nobody has ends in a refusal, so the answer never carries an empty user.
    run: ({ backend, account }, { userName }) => ({
      user: cardOf(findByUserName(backend, userName) ?? refuse("USER_NOT_FOUND"), account),
    }),
  },

  "contacts.addContact": relationChange(requestContact),
  "contacts.acceptContact": relationChange(acceptContact),
  "contacts.rejectContact": relationChange(rejectContact),
  "contacts.block": relationChange(block),
  "contacts.unblock": relationChange(unblock),
  "contacts.deleteContacts": {
    verb: "POST",
    input: object({ id: list(inputUser) }),
    run(caller, input) {
      // Everyone is resolved before anyone is removed. If the third of three users fails to
      // resolve, the first two are still contacts.
      const others = input.id.map((user) => resolveUser(caller, user));
      for (const other of others) removeContact(caller.backend, caller.account, other);
      return withPts(caller);
    },
  },

  "contacts.importContacts": {
    verb: "POST",
    input: object({ importHash: nullable(text), contacts: list(e164) }),
    // Accepts a null hash and answers with one, whereas the confirmation below insists on a text.
    run: (caller, batch) => ({ importHash: importBatch(caller, batch) }),
  },
  "contacts.confirmImport": {
    verb: "POST",
    input: object({ importHash: text }),
    run(caller, { importHash }) {
      confirmImport(caller, importHash);
      return {};
    },
  },
  "contacts.resetSaved": {
    verb: "POST",
    input: nothing,
    run({ backend, account }) {
      forgetPhoneBook(backend, account);
      return {};
    },
  },
};
