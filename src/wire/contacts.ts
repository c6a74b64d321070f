/*
 * Types the calls about who knows whom: contacts, requests, blocks, search and the import of phone
 * numbers. Lists hold bare entries with an id and a date, and the people's cards come beside them
 * in `users`. Changes answer with `WithPts`, not with the new relation.
 */
import type { Empty, Get, Post, WithPts } from "./method";
import type { InputUser, IsoTime, UserCard } from "./records";

export type RelationType =
  | "contactRelationNone"
  | "contactRelationContact"
  | "contactRelationRequestSent"
  | "contactRelationRequestReceived"
  | "contactRelationBlocked";

export interface Relation {
  type: "contacts.relation";
  relation: { type: RelationType };
  /**
   * Sent apart from the relation, so take the permission from here and do not derive it from
   * `type`.
   */
  canMessage: boolean;
  canCall: boolean;
}

export interface ContactEntry {
  userId: string;
  date: IsoTime;
  phoneNumber?: string;
}

export interface BlockedPage {
  users: UserCard[];
  count: number;
  /** The last page has none. */
  nextOffsetDate?: IsoTime;
  nextOffsetId?: string;
}

/**
 * Five calls share this shape, so a field added here is added to all of them.
 * `contacts.deleteContacts` stands apart because its `id` is a list.
 */
type ChangeRelation = Post<{ id: InputUser }, WithPts>;

export interface ContactsMethods {
  "contacts.getContacts": Get<Empty, { contacts: ContactEntry[]; users: UserCard[] }>;
  "contacts.getRequests": Get<
    Empty,
    { incoming: ContactEntry[]; outgoing: ContactEntry[]; users: UserCard[] }
  >;
  "contacts.getRelation": Get<{ userId: string }, Relation>;
  "contacts.getBlocked": Get<{ offsetDate?: IsoTime; offsetId?: string; limit: number }, BlockedPage>;
  "contacts.search": Post<{ q: string; limit: number }, { users: UserCard[] }>;
  "contacts.resolveUsername": Get<{ userName: string }, { user: UserCard }>;
  "contacts.addContact": ChangeRelation;
  "contacts.acceptContact": ChangeRelation;
  "contacts.rejectContact": ChangeRelation;
  "contacts.block": ChangeRelation;
  "contacts.unblock": ChangeRelation;
  "contacts.deleteContacts": Post<{ id: InputUser[] }, WithPts>;
  /** The numbers are in E.164 form. A null hash starts a chain. */
  "contacts.importContacts": Post<{ importHash: string | null; contacts: string[] }, { importHash: string }>;
  "contacts.confirmImport": Post<{ importHash: string }, Empty>;
  "contacts.resetSaved": Post<Empty, Empty>;
}
