/*
 * Binds the requests for statuses and privacy settings to a transport, which the factory takes as
 * a parameter. Only the change of settings goes through `postUntilAnswered`.
 */
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import type { Privacy } from "../../wire/account";

export function createPresenceApi(transport: ApiTransport) {
  return {
    getStatuses: (userIds: string[]) => transport.post("/api/users.getStatuses", { userIds }),
    getPrivacy: () => transport.get("/api/account.getPrivacy"),
    setPrivacy: (settings: Privacy) => transport.postUntilAnswered("/api/account.setPrivacy", settings),
  };
}

export const presenceApi = createPresenceApi(apiTransport);
