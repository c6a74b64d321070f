import { getCredential, removeCredential, setCredential } from "../../platform/credentialStore";
import { getSealedItem, removeSealedItem, setSealedItem } from "../../platform/sealedItems";
import { createSerialQueue } from "../../platform/serialQueue";

const ACCESS_TOKEN_KEY = "accessToken";
export const REFRESH_TOKEN_KEYCHAIN_SERVICE = "com.dozezer.refresh";

/**
 * A refresh checks that the session is still its own and then writes the new tokens. A sign-in or a
 * sign-out between the two would be undone, so all three change the tokens through this queue.
 */
export const changeTokens = createSerialQueue();

export const readAccessToken = () => getSealedItem(ACCESS_TOKEN_KEY);
export const writeAccessToken = (token: string) => setSealedItem(ACCESS_TOKEN_KEY, token);
export const removeAccessToken = () => removeSealedItem(ACCESS_TOKEN_KEY);

/** Rejects while the phone is locked. Only a store that is truly empty may end a session. */
export async function readRefreshToken(): Promise<string | undefined> {
  return (await getCredential(REFRESH_TOKEN_KEYCHAIN_SERVICE))?.password;
}

export function writeRefreshToken(token: string): Promise<void> {
  return setCredential(REFRESH_TOKEN_KEYCHAIN_SERVICE, "refreshToken", token);
}

export function removeRefreshToken(): Promise<void> {
  return changeTokens(() => removeCredential(REFRESH_TOKEN_KEYCHAIN_SERVICE));
}
