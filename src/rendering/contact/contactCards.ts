/*
 * Decides which actions a contact card offers, and builds cards from the app's contacts or the
 * phone book.
 */
import type { PersonCard } from "../../chats/contacts/personCards";
import type { PhoneBookPerson } from "../../chats/phoneBook/names";
import type { ContactCard } from "../../content/envelope/payloads";

export interface CardRelation {
  /** Absent for a person without an account. */
  userId?: string;
  isSelf: boolean;
  inContacts: boolean;
  invitePending: boolean;
}

const NO_ACTIONS = {
  canCall: false,
  canMessage: false,
  canInvite: false,
  inviteSent: false,
  canAddToContacts: false,
};

export type ContactBubbleActions = typeof NO_ACTIONS;

export function resolveContactBubbleActions(relation: CardRelation): ContactBubbleActions {
  if (!relation.userId) return { ...NO_ACTIONS, canAddToContacts: true };
  // Being oneself is checked before the contact list, so one's own card offers nothing even if one
  // is listed there.
  if (relation.isSelf) return NO_ACTIONS;
  if (relation.inContacts) return { ...NO_ACTIONS, canCall: true, canMessage: true };
  // Exactly one of these two is true: a pending invitation replaces the button with a note.
  return { ...NO_ACTIONS, inviteSent: relation.invitePending, canInvite: !relation.invitePending };
}

export function pickFromZunaContact(
  { displayName, userId, userName }: PersonCard,
  phone?: string,
): ContactCard {
  // Without a user name the key is left out altogether, not set to undefined.
  return { displayName, phones: phone ? [phone] : [], userId, ...(userName && { userName }) };
}

export function pickFromPhoneBookPerson({ name, phones }: PhoneBookPerson): ContactCard {
  return { displayName: name, phones: [...phones] };
}
