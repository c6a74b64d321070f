/*
 * Builds the app's engine by handing `createE2ee` its surroundings. The account scope and both ids
 * go in as functions, so they are resolved when the engine asks, not when the module loads.
 */
import { requireAccountScope } from "../../session/account/accountScope";
import { useAuthStore } from "../../session/account/authStore";
import { getOrCreateDeviceId } from "../../session/device/deviceId";
import { createE2ee } from "./createE2ee";
import { nativeSmallCrypto } from "./crypto/nativeCrypto";
import { e2eeApi } from "./e2eeApi";
import { E2eeError } from "./errors";
import { keyValueStorageFor } from "./store/storage";
import { credentialVaultFor } from "./store/vault";

/**
 * Reads the store anew each time, so no earlier user's id is kept; with nobody signed in it
 * throws.
 */
function myUserId(): string {
  const { user } = useAuthStore.getState();
  if (!user) throw new E2eeError("NOT_SIGNED_IN", "e2ee: нет вошедшего пользователя");
  return user.id;
}

/** The app's one engine. It needs `configureOlm` to have been called. */
export const e2ee = createE2ee({
  env: { scope: requireAccountScope, myUserId, myDeviceId: getOrCreateDeviceId },
  storageFor: keyValueStorageFor,
  vaultFor: credentialVaultFor,
  api: e2eeApi,
  crypto: nativeSmallCrypto,
});
