import { type ApiTransport, apiTransport } from "../session/transport/apiTransport";
import { change } from "../session/transport/pts";
import type { ProfileFields } from "../wire/profile";

export function createAccountApi(transport: Pick<ApiTransport, "post">) {
  return {
    updateProfile: (fields: ProfileFields) => change(transport.post("/api/account.updateProfile", fields)),
    updateUsername: (userName: string) => change(transport.post("/api/account.updateUsername", { userName })),
  };
}

export const accountApi = createAccountApi(apiTransport);
