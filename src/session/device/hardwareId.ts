import { errorMessageOf } from "../../foundation/errors/errorMessage";
import { uniqueId } from "../../platform/device";
import { sha256Hex } from "../../platform/sha256";

const FINGERPRINT_SALT = "zuna-fp-r2:";

/** The calls that can open a session, or begin to; no other call learns the fingerprint. */
const SIGN_IN_METHODS = new Set([
  "auth.signIn",
  "auth.requestPasswordRecovery",
  "auth.signUp",
  "auth.recoverPassword",
  "auth.importExternalAuthorization",
  "auth.signUpExternal",
  "auth.confirmExternalEmail",
  "auth.importLoginToken",
  "auth.importVkAuthorization",
  "auth.importLinkToken",
]);

let fingerprint: Promise<string | null> | undefined;

export function needsHardwareId(path: string): boolean {
  return SIGN_IN_METHODS.has(path.replace(/\?.*/, "").replace(/.*\//, ""));
}

/** Never rejects. After a failed read the next call tries again. */
export function getHardwareId(): Promise<string | null> {
  fingerprint ??= uniqueId().then(
    (id) => (id ? sha256Hex(FINGERPRINT_SALT + id) : null),
    (error) => {
      console.warn("[auth] отпечаток телефона не прочитан:", errorMessageOf(error));
      fingerprint = undefined;
      return null;
    },
  );
  return fingerprint;
}
