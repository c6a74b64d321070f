/*
 * Turns the engine's key operations into requests over whichever transport is passed in. The
 * methods neither catch nor retry, so a transport failure goes straight to the caller.
 */
import { inputUser } from "../../session/account/inputUser";
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import type { DeviceKeys, OneTimeKey } from "../../wire/e2ee";
import type { DeviceAddress } from "../../wire/records";

export interface PublishKeysRequest extends DeviceKeys {
  oneTimeKeys: OneTimeKey[];
}

/**
 * Derived from the factory, so a call added or changed there alters this type as well, and
 * whatever stands in for the API must follow.
 */
export type E2eeApi = ReturnType<typeof createE2eeApi>;

export function createE2eeApi(transport: ApiTransport) {
  return {
    publishKeys: (keys: PublishKeysRequest) => transport.post("/api/e2ee.publishKeys", keys),
    getDevices: (userId: string) => transport.post("/api/e2ee.getDevices", { userId: inputUser(userId) }),
    /** Uses up one one-time key of each device. */
    claimKeys: (devices: DeviceAddress[]) => transport.post("/api/e2ee.claimKeys", { devices }),
    uploadOneTimeKeys: (oneTimeKeys: OneTimeKey[]) =>
      transport.post("/api/e2ee.uploadOneTimeKeys", { oneTimeKeys }),
    dropKeys: () => transport.post("/api/e2ee.dropKeys", {}),
    getStatus: () => transport.get("/api/e2ee.getStatus"),
  };
}

export const e2eeApi = createE2eeApi(apiTransport);
