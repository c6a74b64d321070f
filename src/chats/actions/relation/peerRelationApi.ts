/*
 * Gathers what a view of one person needs into a single interface: reading the relation comes
 * straight from the contacts API, and the four changes come from the contact actions.
 */
import type { Relation } from "../../../wire/contacts";
import { type ContactsApi, contactsApi } from "../../contacts/contactsApi";
import { type ContactActions, contactActions } from "../contactActions";

export type ContactRelation = Relation;

export interface PeerRelationApi {
  getRelation(userId: string): Promise<{ data: ContactRelation }>;
  addContact(userId: string): Promise<void>;
  acceptContact(userId: string): Promise<void>;
  block(userId: string): Promise<void>;
  unblock(userId: string): Promise<void>;
}

/** Changes go through the actions, so that the contact lists follow them. */
export function peerRelationApiOf(api: ContactsApi, actions: ContactActions): PeerRelationApi {
  // The methods are handed over unbound and are called on the new object, so they must not rely on
  // `this` being their old owner.
  return {
    getRelation: api.getRelation,
    addContact: actions.invite,
    acceptContact: actions.accept,
    block: actions.block,
    unblock: actions.unblock,
  };
}

export const peerRelationApi = peerRelationApiOf(contactsApi, contactActions);
