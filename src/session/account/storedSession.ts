/*
 * Keeps the session on disk between runs, divided between the token storage and key-value items
 * for the user, the linked flag and the device role. Loading first moves a token left in the old
 * item to the token storage, then gives a session only if it finds both an access token and a user
 * with an id. Without either, the caller gets undefined.
 */
import { isRecord } from "../../foundation/json";
import { getItem, multiGet, multiRemove, multiSet, removeItem, setItem } from "../../platform/keyValueStore";
import type { DeviceRole } from "../../wire/records";
import {
  changeTokens,
  readAccessToken,
  removeAccessToken,
  writeAccessToken,
  writeRefreshToken,
} from "../transport/tokenStorage";
import type { AuthUser } from "./authUser";
import { deviceRoleOf } from "./stage";

const USER_KEY = "user";
const LINKED_KEY = "linkedSession";
const ROLE_KEY = "deviceRole";
const SESSION_KEYS = [USER_KEY, LINKED_KEY, ROLE_KEY];
/** Earlier versions kept the token here, where whoever copies the storage can read it. */
const UNSEALED_TOKEN_KEY = "accessToken";

export interface Session {
  user: AuthUser;
  accessToken: string;
  linked: boolean;
  deviceRole: DeviceRole | null;
}

/** Only this app writes the item, so a record with an id is taken to be whole. */
const isAuthUser = (value: unknown): value is AuthUser => isRecord(value) && typeof value.id === "string";

async function sealOldToken(): Promise<void> {
  const token = await getItem(UNSEALED_TOKEN_KEY);
  if (!token) return;
  // The old item is removed only after this write has succeeded. If the write fails, the token is
  // still there for the next load to move.
  await changeTokens(() => writeAccessToken(token));
  await removeItem(UNSEALED_TOKEN_KEY);
}

export async function loadSessionFromDisk(): Promise<Session | undefined> {
  await sealOldToken();
  const accessToken = await readAccessToken();
  const stored = Object.fromEntries(await multiGet(SESSION_KEYS));
  const user: unknown = JSON.parse(stored[USER_KEY] || "null");
  if (!accessToken || !isAuthUser(user)) return undefined;
  // Any stored flag other than "1", a missing one included, loads as not linked, and an unlisted
  // role loads as null.
  return {
    user,
    accessToken,
    linked: stored[LINKED_KEY] === "1",
    deviceRole: deviceRoleOf(stored[ROLE_KEY]),
  };
}

export function storeSession(session: Session, refreshToken: string): Promise<void> {
  // The writes run in turn, so one that fails keeps the later ones from starting and rejects the
  // whole call.
  return changeTokens(async () => {
    await writeAccessToken(session.accessToken);
    await multiSet([
      [USER_KEY, JSON.stringify(session.user)],
      [LINKED_KEY, session.linked ? "1" : "0"],
      [ROLE_KEY, session.deviceRole ?? ""],
    ]);
    await writeRefreshToken(refreshToken);
  });
}

export const storeUser = (user: AuthUser) => setItem(USER_KEY, JSON.stringify(user));
export const storeDeviceRole = (role: DeviceRole) => setItem(ROLE_KEY, role);

/** The tokens belong elsewhere, but no copy of them may be left here either. */
export async function removeStoredSession(): Promise<void> {
  await removeAccessToken();
  // The old token item has to go as well, or the next load would move it back into the token
  // storage.
  await multiRemove([...SESSION_KEYS, UNSEALED_TOKEN_KEY, "refreshToken"]);
}
