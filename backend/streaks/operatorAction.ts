/*
 * Finds one of an account's chats from a typed name and hands it to `letDayPass`, and tells
 * whether the account has a chat with a streak at all.
 */
import { findByUserName } from "../accounts/accounts";
import type { Backend } from "../backend";
import { conversationsOf } from "../chats/conversations";
import { findDirect } from "../chats/direct";
import { refuse } from "../core/refusal";
import type { Account } from "../state/account";
import { letDayPass } from "./counting";

export const hasStreaks = (backend: Backend, account: Account) =>
  conversationsOf(backend, account).some(({ streak }) => streak);

/** The chat is named by the other side's user name, or by the title of the group. */
export function letDayPassIn(backend: Backend, account: Account, typed: string): void {
  const name = typed.trim();
  const peer = findByUserName(backend, name.replace(/^@/, ""));
  // A direct chat wins over a title: "boris" reaches a group of that title only when no direct
  // chat with the user boris is found.
  const conversation =
    (peer && findDirect(backend, account.id, peer.id)) ??
    conversationsOf(backend, account).find(({ title }) => title === name);
  letDayPass(backend, conversation?.streak ? conversation : refuse("CHAT_NOT_FOUND"));
}
