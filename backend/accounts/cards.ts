/*
 * Builds the views of an account that are sent to clients: a short card, and a fuller record in
 * one form for the owner and another for everybody else. A card depends on its viewer, whose own
 * contacts decide `isContact`, so it must not be reused for another user.
 */
import type { FullUser, UserCard } from "../../src/wire/records";
import type { Backend } from "../backend";
import type { Account } from "../state/account";
import { activeCalmDowns } from "./accounts";

export function cardOf(account: Account, viewer: Account): UserCard {
  const { id, displayName, userName, avatarId, about, mood = null, isDeleted = false } = account;
  const isContact = viewer.contacts.has(id);
  return { type: "user", id, displayName, userName, avatarId, about, isContact, isDeleted, mood };
}

/** One card for each of the users who exist. */
export function cardsOf({ state }: Backend, userIds: Iterable<string>, viewer: Account): UserCard[] {
  // The set keeps the order in which the ids first appear.
  return [...new Set(userIds)].flatMap((userId) => {
    const account = state.accounts.get(userId);
    return account ? [cardOf(account, viewer)] : [];
  });
}

export function ownFullUser(backend: Backend, account: Account): FullUser {
  const calmDowns = activeCalmDowns(backend, account);
  return {
    user: cardOf(account, account),
    about: account.about,
    email: account.email,
    phoneNumber: account.phoneNumber ?? null,
    isEmailVerified: account.email !== null,
    role: account.role,
    calmDowns: calmDowns.length > 0 ? calmDowns : null,
    pinRequired: account.pinRequired,
  };
}

/**
 * Private fields get fixed values whatever the account holds, so a viewer cannot tell from them
 * whether it has a phone number, a role or a calm-down.
 */
export function foreignFullUser(account: Account, viewer: Account): FullUser {
  return {
    user: cardOf(account, viewer),
    about: account.about,
    email: null,
    phoneNumber: null,
    isEmailVerified: false,
    role: "User",
    calmDowns: null,
    pinRequired: false,
  };
}
