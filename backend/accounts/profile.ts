import { USER_NAME_PATTERN } from "../../src/wire/constants";
import type { ProfileFields } from "../../src/wire/profile";
import type { Caller } from "../backend";
import { announceCard } from "../chats/audience";
import { countTry } from "../core/flood";
import { refuse } from "../core/refusal";
import { findByUserName } from "./accounts";

export function updateProfile({ backend, account }: Caller, fields: ProfileFields): void {
  const { displayName = account.displayName, about = account.about } = fields;
  if (displayName === account.displayName && (about || undefined) === account.about) return;
  countTry(backend, "profile", account.id);
  account.displayName = displayName;
  account.about = about || undefined;
  announceCard(backend, account);
}

/** The old name is free for anybody at once. A user may change the case of their own. */
export function updateUserName({ backend, account }: Caller, userName: string): void {
  if (userName === account.userName) return;
  if (!USER_NAME_PATTERN.test(userName)) refuse("USERNAME_INVALID");
  if ((findByUserName(backend, userName) ?? account) !== account) refuse("USERNAME_OCCUPIED");
  countTry(backend, "profile", account.id);
  backend.state.userNames.delete(account.userName.toLowerCase());
  backend.state.userNames.set(userName.toLowerCase(), account.id);
  account.userName = userName;
  announceCard(backend, account);
}
