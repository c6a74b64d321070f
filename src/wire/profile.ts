import type { Post, WithPts } from "./method";

/** These two are in UTF-16 units. */
export const PROFILE_NAME_MAX_LENGTH = 200;
export const ABOUT_MAX_LENGTH = 200;

export interface ProfileFields {
  displayName?: string;
  /** The empty text clears it. */
  about?: string;
}

export interface ProfileMethods {
  "account.updateProfile": Post<ProfileFields, WithPts>;
  "account.updateUsername": Post<{ userName: string }, WithPts>;
}
