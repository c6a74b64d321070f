import { accountOf } from "../accounts/accounts";
import { cardOf } from "../accounts/cards";
import type { Backend } from "../backend";
import type { Account } from "../state/account";
import type { Conversation } from "../state/conversation";
import { appendUpdate } from "../updates/log";
import { conversationsOf } from "./conversations";

export const groupsOf = (backend: Backend, account: Account) =>
  conversationsOf(backend, account).filter(({ type }) => type === "group");

/** A direct chat exists before the other side has heard of it, so a stranger has one with anybody. */
const viewersOf = ({ type, members }: Conversation) =>
  [...members.values()].filter(({ visible }) => visible || type === "group");

/** The account itself, its contacts, and those with whom it shares `conversations`, each once. */
export function audienceOf(backend: Backend, account: Account, conversations: Conversation[]): Account[] {
  const memberIds = conversations.flatMap(viewersOf).map(({ userId }) => userId);
  const userIds = new Set([account.id, ...account.contacts.keys(), ...memberIds]);
  return [...userIds].map((userId) => accountOf(backend, userId));
}

export function announceCard(backend: Backend, account: Account): void {
  for (const viewer of audienceOf(backend, account, conversationsOf(backend, account))) {
    appendUpdate(backend, viewer, { type: "updateUser", user: cardOf(account, viewer) });
  }
}
