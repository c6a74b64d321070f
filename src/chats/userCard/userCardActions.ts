/*
 * Decides from the relation to a user, and from the action now running on it, what the user card
 * may offer. It only computes a value, so the screen can call it on every render; the components
 * match on the kinds it returns.
 */
import { unknownVariant } from "../../foundation/errors/unknownVariant";
import type { ContactRelation } from "../actions/relation/peerRelationApi";
import type { PeerRelationState, RelationAction } from "../actions/relation/peerRelationModel";

/**
 * Only the kinds with a button carry busy, which is true while that very action runs.
 */
export type ContactOffer =
  { kind: "hidden" | "inContacts" | "requestSent" } | { kind: "accept" | "invite"; busy: boolean };

export type BlockOffer = { kind: "hidden" } | { kind: "block" | "unblock"; busy: boolean };

export interface UserCardActions {
  message: boolean;
  call: boolean;
  contact: ContactOffer;
  block: BlockOffer;
}

/**
 * One object shared by all results that offer nothing, so a caller must not change it.
 */
const NOTHING: UserCardActions = {
  message: false,
  call: false,
  contact: { kind: "hidden" },
  block: { kind: "hidden" },
};

export function resolveUserCardActions(
  isSelf: boolean,
  { relation, busy }: PeerRelationState,
): UserCardActions {
  // A relation that is not known yet offers nothing, rather than buttons that may vanish when the
  // answer comes.
  if (isSelf || !relation) return NOTHING;
  // Comes before canMessage and canCall are read: a blocked user gets only the unblock offer, even
  // if both are true.
  if (relation.relation.type === "contactRelationBlocked") {
    return { ...NOTHING, block: { kind: "unblock", busy: busy === "unblock" } };
  }
  // Any running action withdraws writing and calling. For a contact with busy "block", message and
  // call are false, contact stays inContacts and block.busy is true.
  return {
    message: relation.canMessage && !busy,
    call: relation.canCall && !busy,
    contact: contactOffer(relation, busy),
    block: { kind: "block", busy: busy === "block" },
  };
}

function contactOffer({ relation }: ContactRelation, busy: RelationAction | null): ContactOffer {
  switch (relation.type) {
    case "contactRelationContact":
      return { kind: "inContacts" };
    case "contactRelationRequestSent":
      return { kind: "requestSent" };
    case "contactRelationRequestReceived":
      return { kind: "accept", busy: busy === "accept" };
    case "contactRelationNone":
      return { kind: "invite", busy: busy === "invite" };
    // The hidden offer is passed along as the fallback for a type not listed here; the block offer
    // does not depend on it.
    default:
      return unknownVariant(relation, "contacts.relation", NOTHING.contact);
  }
}
