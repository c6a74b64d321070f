/*
 * Asks the native sign-in modules for credentials and brings their answers into a common form: a
 * result, "cancelled", or an exception. The requests pass through required, which insists on a
 * usable module, and asCancelled separates the user's backing out from real errors. Google has two
 * more outcomes, from which the caller can go on to the browser. extractExchangeCode belongs to
 * that way and reads the code from the link that leads back to the app.
 */
import { errorMessageOf, nativeCodeOf } from "../../foundation/errors/errorMessage";
import { t } from "../../foundation/i18n/translate";
import { buildValue } from "../../platform/buildValues";
import { os } from "../../platform/device";
import { AppleAuth, GoogleAuth, VkAuth, YandexAuth } from "../../platform/identityProviders";
import type { NativeModule } from "../../platform/nativeModule";
import { getAvailablePushService } from "../push/hms";

export const VK_SCOPE = "vkid.personal_info email phone";

const BROWSER_RETURN_LINK = "zuna://auth/google";

/**
 * The last two lead to the browser. Errors that fit none of these are thrown.
 */
export type GoogleOutcome =
  | { kind: "token"; token: string }
  | { kind: "cancelled" }
  | { kind: "no-gms" }
  | { kind: "native-failed"; reason: string };

/** A module of an older build may lack the method, which is the same as having none. */
function required<Module>(name: string, module: NativeModule<Module>, method: keyof Module): Module {
  const found = module.get();
  // The optional chain covers a missing module as well as a missing method, so both end in the
  // same error.
  if (typeof found?.[method] !== "function") throw new Error(`${name} native module is missing`);
  return found;
}

/**
 * Serves as a rejection handler. Other errors are thrown on unchanged, so their code and message
 * still reach the alert.
 */
function asCancelled(error: unknown): "cancelled" {
  if (nativeCodeOf(error) !== "CANCELLED") throw error;
  return "cancelled";
}

export function externalProviderTitle(id: string): string {
  switch (id) {
    case "yandex":
      return t("auth.providerYandex");
    case "google":
      return "Google";
    case "apple":
      return "Apple";
    case "vk":
      return t("auth.providerVk");
    // An unknown id is shown as it stands.
    default:
      return id;
  }
}

export async function requestYandexToken(): Promise<{ token: string } | "cancelled"> {
  return required("YandexAuth", YandexAuth, "login")
    .login()
    .then((token) => ({ token }), asCancelled);
}

/** Google's push service and its sign-in come with the same package of services. */
async function hasGoogleServices(): Promise<boolean> {
  // Off Android the answer is yes without asking the host; on Android, HMS and NONE both mean no.
  return os !== "android" || ["FCM", "BOTH"].includes(await getAvailablePushService());
}

export async function requestGoogleIdToken(): Promise<GoogleOutcome> {
  // Checked before the services, so a build without the module throws instead of going to the
  // browser.
  const google = required("GoogleAuth", GoogleAuth, "login");
  if (!(await hasGoogleServices())) return { kind: "no-gms" };
  try {
    const webClientId = buildValue("GOOGLE_WEB_CLIENT_ID") ?? "";
    const iosClientId = buildValue("GOOGLE_IOS_CLIENT_ID") ?? "";
    return { kind: "token", token: await google.login(webClientId, iosClientId) };
  } catch (error) {
    // asCancelled throws for everything but CANCELLED, so this returns only when the user backed
    // out.
    if (nativeCodeOf(error) !== "NO_CREDENTIAL") return { kind: asCancelled(error) };
    // The reason is shown to the user above the question about the browser, so it must not be
    // blank.
    return { kind: "native-failed", reason: errorMessageOf(error).trim() || t("auth.googleNoAccess") };
  }
}

export async function requestAppleCredential(): Promise<
  { token: string; displayName?: string } | "cancelled"
> {
  // Translated, because an error without a status has its message shown in the alert.
  if (os !== "ios") throw new Error(t("auth.appleIosOnly"));
  return required("AppleAuth", AppleAuth, "login")
    .login()
    .then(
      ({ identityToken, fullName }) => ({ token: identityToken, displayName: fullName || undefined }),
      asCancelled,
    );
}

export async function requestVkAuthCode(state: string, codeChallenge: string) {
  // Resolves to the module's grant or to "cancelled"; the caller has to tell them apart before
  // reading the code.
  return required("VkAuth", VkAuth, "authorize").authorize(state, codeChallenge, VK_SCOPE).catch(asCancelled);
}

/** The one-time code with which a sign-in in the browser comes back; nothing for any other link. */
export function extractExchangeCode(link: string): string | undefined {
  // The name must follow ? or &, so xcode=1 does not match, and the value ends at the next &.
  const encoded = link.startsWith(BROWSER_RETURN_LINK) ? /[?&]code=([^&]+)/.exec(link)?.[1] : undefined;
  try {
    // decodeURIComponent throws on a malformed escape such as a lone %, and such a link then
    // counts as having no code.
    return encoded && decodeURIComponent(encoded);
  } catch {
    return undefined;
  }
}
