/*
 * Carries a sign-in with an outside provider from the app to the browser and back. Each visit is
 * kept under a random `state` for ten minutes. For Google the browser's side leaves a credential
 * in the visit, and the app collects it with a one-time code and its verifier; for VK the app
 * brings the provider's code itself. Both returns delete the visit before the identity is looked
 * up, so a visit that has been accepted cannot be used again, even if that lookup fails.
 */
import type { InputOf } from "../../src/wire/api";
import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { digest, randomToken, sameSecret } from "../core/secrets";
import { findUnexpired, MINUTE_MS } from "../core/time";
import type { ExternalIdentity, ProviderVisit } from "../state/state";
import { identify } from "./externalSignIn";

const VISIT_LIFE_MS = 10 * MINUTE_MS;

type Provider = ProviderVisit["provider"];

/** `codeChallenge` is the verifier's S256 form. */
export function startVisit(backend: Backend, provider: Provider, deviceId: string) {
  const state = randomToken();
  const verifier = randomToken();
  // Only the digest is kept; the verifier itself goes back to the caller and has to be shown again
  // on return.
  const verifierDigest = digest(verifier);
  const expiresAt = backend.now() + VISIT_LIFE_MS;
  backend.state.providerVisits.set(state, { provider, deviceId, verifierDigest, expiresAt });
  return { state, verifier, codeChallenge: verifierDigest };
}

export function findVisit(backend: Backend, provider: Provider, state: string): ProviderVisit | undefined {
  const visit = findUnexpired(backend.state.providerVisits, state, backend.now());
  // A `state` handed out for one provider finds nothing when it comes back through the other.
  return visit?.provider === provider ? visit : undefined;
}

/** Gives the one-time code that the browser takes back to the app. It begins with the `state` that it belongs to. */
export function finishInBrowser(visit: ProviderVisit, state: string, credential: string): string {
  const code = `${state}.${randomToken()}`;
  visit.outcome = { codeDigest: digest(code), credential };
  return code;
}

export function returnFromBrowser(
  backend: Backend,
  input: InputOf<"auth.importLoginToken">,
): ExternalIdentity {
  // From `s1.t1` this takes `s1`, which is enough to find the visit. The whole code is compared
  // below.
  const [state = ""] = input.code.split(".");
  const visit = findVisit(backend, "google", state);
  // The browser must have finished, and the device, the code and the verifier must all belong to
  // this visit. A failed attempt leaves the visit in place.
  const isGenuine =
    visit?.outcome &&
    visit.deviceId === input.deviceId &&
    sameSecret(digest(input.code), visit.outcome.codeDigest) &&
    sameSecret(digest(input.verifier), visit.verifierDigest);
  if (!isGenuine || !visit.outcome) refuse("EXTERNAL_TOKEN_INVALID");

  backend.state.providerVisits.delete(state);
  return identify("google", visit.outcome.credential);
}

export function returnFromVk(
  backend: Backend,
  input: InputOf<"auth.importVkAuthorization">,
): ExternalIdentity {
  if (findVisit(backend, "vk", input.state)?.deviceId !== input.deviceId) refuse("EXTERNAL_TOKEN_INVALID");
  backend.state.providerVisits.delete(input.state);
  return identify("vk", input.code);
}
