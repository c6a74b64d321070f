/*
 * Binds the two calls of a sign-in approval to a transport: one finds the request by token or
 * code, the other accepts it by its id.
 */
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import type { TokenOrCode } from "../../wire/linking";

export function createAdminLoginApi({ post }: ApiTransport) {
  return {
    getRequest: (query: TokenOrCode) => post("/api/account.getAdminLoginRequest", query),
    accept: (requestId: string) => post("/api/account.acceptAdminLogin", { requestId }),
  };
}

export const adminLoginApi = createAdminLoginApi(apiTransport);
