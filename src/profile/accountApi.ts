/*
 * Builds the requests that change the profile fields and the user name, passes each through
 * `change`, and exports a set bound to the app's own transport.
 */
import { type ApiTransport, apiTransport } from "../session/transport/apiTransport";
import { change } from "../session/transport/pts";
import type { ProfileFields } from "../wire/profile";

export function createAccountApi({ postUntilAnswered }: ApiTransport) {
  return {
    updateProfile: (fields: ProfileFields) => change(postUntilAnswered("/api/account.updateProfile", fields)),
    updateUsername: (userName: string) =>
      change(postUntilAnswered("/api/account.updateUsername", { userName })),
  };
}

export const accountApi = createAccountApi(apiTransport);
