import { isRecord } from "../../foundation/json";
import { multiGet, multiRemove, multiSet, setItem } from "../../platform/keyValueStore";
import type { DeviceRole } from "../../wire/records";
import { ACCESS_TOKEN_KEY, changeTokens, writeRefreshToken } from "../transport/tokenStorage";
import type { AuthUser } from "./authUser";
import { deviceRoleOf } from "./stage";

const USER_KEY = "user";
const LINKED_KEY = "linkedSession";
const ROLE_KEY = "deviceRole";
const SESSION_KEYS = [ACCESS_TOKEN_KEY, USER_KEY, LINKED_KEY, ROLE_KEY];

export interface Session {
  user: AuthUser;
  accessToken: string;
  linked: boolean;
  deviceRole: DeviceRole | null;
}

/** Only this app writes the item, so a record with an id is taken to be whole. */
const isAuthUser = (value: unknown): value is AuthUser => isRecord(value) && typeof value.id === "string";

export async function loadSessionFromDisk(): Promise<Session | undefined> {
  const stored = Object.fromEntries(await multiGet(SESSION_KEYS));
  const accessToken = stored[ACCESS_TOKEN_KEY];
  const user: unknown = JSON.parse(stored[USER_KEY] || "null");
  if (!accessToken || !isAuthUser(user)) return undefined;
  return {
    user,
    accessToken,
    linked: stored[LINKED_KEY] === "1",
    deviceRole: deviceRoleOf(stored[ROLE_KEY]),
  };
}

export function storeSession(session: Session, refreshToken: string): Promise<void> {
  return changeTokens(async () => {
    await multiSet([
      [ACCESS_TOKEN_KEY, session.accessToken],
      [USER_KEY, JSON.stringify(session.user)],
      [LINKED_KEY, session.linked ? "1" : "0"],
      [ROLE_KEY, session.deviceRole ?? ""],
    ]);
    await writeRefreshToken(refreshToken);
  });
}

export const storeUser = (user: AuthUser) => setItem(USER_KEY, JSON.stringify(user));
export const storeDeviceRole = (role: DeviceRole) => setItem(ROLE_KEY, role);

/** The refresh token belongs in the credential store, but no copy of it may be left here either. */
export const removeStoredSession = () => multiRemove([...SESSION_KEYS, "refreshToken"]);
