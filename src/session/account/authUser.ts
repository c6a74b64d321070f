/*
 * Flattens the server's user records into the one profile object that the session holds and
 * stores.
 */
import type { CalmDown, FullUser, MoodRef, UserCard, UserRole } from "../../wire/records";

export interface AuthUser {
  id: string;
  displayName: string;
  userName: string;
  email: string | null;
  phoneNumber: string | null;
  isEmailVerified: boolean;
  role: UserRole;
  avatarId: string | null;
  mood: MoodRef | null;
  calmDowns?: CalmDown[] | null;
  pinRequired: boolean;
}

/**
 * A card without an avatar or mood yields null, so spreading the result over a held user clears
 * the old value instead of keeping it.
 */
export function publicFieldsOf({ displayName, userName, avatarId, mood }: UserCard) {
  return { displayName, userName, avatarId: avatarId ?? null, mood: mood ?? null };
}

/**
 * `previous` matters for `calmDowns` alone; with no previous user, an answer lacking that field
 * leaves it undefined.
 */
export function authUserFromFull(full: FullUser, previous: AuthUser | null): AuthUser {
  return {
    id: full.user.id,
    ...publicFieldsOf(full.user),
    email: full.email ?? null,
    phoneNumber: full.phoneNumber ?? null,
    isEmailVerified: full.isEmailVerified,
    role: full.role,
    // Null says that there are none; an answer without the field says nothing.
    calmDowns: full.calmDowns === undefined ? previous?.calmDowns : full.calmDowns,
    pinRequired: full.pinRequired === true,
  };
}
