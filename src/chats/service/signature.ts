import { withNew } from "../../engine/e2ee/olm/objects";
import { getOlm, initOlm } from "../../engine/e2ee/olm/olmBuild";
import { buildValue } from "../../platform/buildValues";
import { buildCanonical, type ServiceNotice } from "../../wire/service";

export function parseSigningKeys(text: string | undefined): string[] {
  return (text ?? "")
    .split(",")
    .map((key) => key.trim())
    .filter(Boolean);
}

export function signingKeys(): string[] {
  return parseSigningKeys(buildValue("SERVICE_SIGNING_KEYS"));
}

/** No signature can be checked before this has ended. */
export function ensureVerifierReady(): Promise<void> {
  return initOlm();
}

/** Any one of the keys will do, so that the service can change its key. */
export function verifyServiceMessage(message: ServiceNotice, keys = signingKeys()): boolean {
  const canonical = buildCanonical(message);
  return withNew(getOlm().Utility, (utility) =>
    keys.some((key) => {
      try {
        utility.ed25519_verify(key, canonical, message.signature);
        return true;
      } catch {
        // Throwing is the library's only way to say no.
        return false;
      }
    }),
  );
}
