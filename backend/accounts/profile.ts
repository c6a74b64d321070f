/*
 * Changes a user's name, `about` text and user name. In both functions a call that changes nothing
 * returns before it is counted, and any refusal comes before the account is touched. Only then are
 * the new values stored and the user's card announced.
 */
import { USER_NAME_PATTERN } from "../../src/wire/constants";
import type { ProfileFields } from "../../src/wire/profile";
import type { Caller } from "../backend";
import { announceCard } from "../chats/audience";
import { countNews } from "../core/flood";
import { refuse } from "../core/refusal";
import { findByUserName } from "./accounts";

export function updateProfile(caller: Caller, fields: ProfileFields): void {
  const { backend, account } = caller;
  const { displayName = account.displayName, about = account.about } = fields;
  // An empty `about` is compared as undefined, the form in which it is stored, so clearing one
  // that is already empty costs nothing of the limit.
  if (displayName === account.displayName && (about || undefined) === account.about) return;
  countNews(caller);
  account.displayName = displayName;
  account.about = about || undefined;
  announceCard(backend, account);
}

/** The old name is free for anybody at once. A user may change the case of their own. */
export function updateUserName(caller: Caller, userName: string): void {
  const { backend, account } = caller;
  if (userName === account.userName) return;
  if (!USER_NAME_PATTERN.test(userName)) refuse("USERNAME_INVALID");
  if ((findByUserName(backend, userName) ?? account) !== account) refuse("USERNAME_OCCUPIED");
  countNews(caller);
  // The delete has to come first. From "alice" to "Alice" both keys are "alice", and the other
  // order would remove the entry just made.
  backend.state.userNames.delete(account.userName.toLowerCase());
  backend.state.userNames.set(userName.toLowerCase(), account.id);
  account.userName = userName;
  announceCard(backend, account);
}
