/*
 * Builds the wire records that name a user, either by id or as the caller itself.
 */
import type { InputUser } from "../../wire/records";

export const INPUT_USER_SELF: InputUser = { type: "inputUserSelf" };

export function inputUser(userId: string): InputUser {
  return { type: "inputUser", userId };
}

export function inputUsers(userIds: readonly string[]): InputUser[] {
  return userIds.map(inputUser);
}
