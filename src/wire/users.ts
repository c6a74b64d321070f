/*
 * Describes how user cards, the full profile and the online statuses are fetched, the cards and
 * statuses for several ids in one call.
 */
import type { Get, Post } from "./method";
import type { FullUser, InputUser, IsoTime, UserCard } from "./records";

export interface UserStatus {
  type:
    | "userStatusOnline"
    | "userStatusOffline"
    | "userStatusRecently"
    | "userStatusLastWeek"
    | "userStatusLastMonth"
    | "userStatusEmpty";
  /**
   * It is optional whatever the `type` is, so narrowing to "userStatusOffline" does not prove that
   * a time is there.
   */
  wasOnline?: IsoTime;
}

export interface UsersMethods {
  "users.getUsers": Get<{ id: string[] }, UserCard[]>;
  /** Of another user, only the card and `about` are filled in. */
  "users.getFullUser": Post<{ id: InputUser }, { fullUser: FullUser }>;
  "users.getStatuses": Post<{ userIds: string[] }, { statuses: { userId: string; status: UserStatus }[] }>;
}
