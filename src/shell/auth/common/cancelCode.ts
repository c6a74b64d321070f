import { errorMessageOf } from "../../../foundation/errors/errorMessage";
import { authApi } from "../../../session/signIn/authApi";

/** Nobody waits for this: a code that could not be cancelled expires by itself. */
export function cancelCode(authHash: string): void {
  authApi
    .cancelCode(authHash)
    .catch((error) => console.warn("[auth] код не отменён:", errorMessageOf(error)));
}
