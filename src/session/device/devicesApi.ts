/*
 * Wraps the account calls for devices and sessions over a given transport. Registering a device
 * and ending sessions go through `mutation` and resolve to nothing; the other calls hand on the
 * transport's answer.
 */
import type { DeviceRegistration } from "../../wire/account";
import { type ApiTransport, apiTransport } from "../transport/apiTransport";
import { mutation } from "../transport/pts";

/**
 * The functions are taken off the transport object, so a transport passed in must not rely on
 * `this`.
 */
export function createDevicesApi({ get, post, postUntilAnswered }: ApiTransport) {
  return {
    list: () => get("/api/account.getAuthorizations"),
    bindSessionKey: (publicKey: string) => post("/api/account.bindSessionKey", { publicKey }),
    enableExternalLogin: (provider: string) => post("/api/account.enableExternalLogin", { provider }),
    sendTestPush: () => post("/api/account.sendTestPush"),
    async updateMe(registration: DeviceRegistration) {
      await mutation(post("/api/account.registerDevice", registration));
    },
    async remove(deviceId: string) {
      // Both calls that end sessions use `postUntilAnswered` rather than plain `post`.
      await mutation(postUntilAnswered("/api/account.resetAuthorization", { deviceId }));
    },
    async revokeOthers() {
      await mutation(postUntilAnswered("/api/auth.resetAuthorizations"));
    },
  };
}

export const devicesApi = createDevicesApi(apiTransport);
