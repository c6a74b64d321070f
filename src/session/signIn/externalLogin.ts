/*
 * Carries a sign-in through an outside provider from its start to the handling of the server's
 * answer. Both entry points run inside attempt, which switches the busy state, supplies the device
 * id and reports failures. startExternalLogin gets a credential first and then goes to the server,
 * or moves on to the browser; startVkLogin has to ask the server first, since VK needs its state
 * and challenge. Answers end in applyExternalResponse, and backing out ends quietly.
 */
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { os } from "../../platform/device";
import type { ExternalProvider } from "../../wire/auth";
import { getOrCreateDeviceId } from "../device/deviceId";
import { authApi } from "./authApi";
import { applyExternalResponse } from "./authResult";
import { googleWebAuthApi, vkAuthApi } from "./externalAuthApi";
import { reportExternalError } from "./externalErrors";
import {
  externalProviderTitle,
  requestAppleCredential,
  requestGoogleIdToken,
  requestVkAuthCode,
  requestYandexToken,
} from "./identityProviders";
import type { SignInNavigation } from "./signInNavigation";

type SetBusy = (busy: boolean) => void;

/**
 * Other failures are not listed here: a request throws them, and attempt reports them.
 */
type CredentialOutcome =
  | "cancelled"
  | { token: string; displayName?: string }
  /** With `confirm`, the user is told that reason and asked before the browser opens. */
  | { webFallback: true; confirm?: string };

async function requestGoogleCredential(): Promise<CredentialOutcome> {
  const outcome = await requestGoogleIdToken();
  switch (outcome.kind) {
    case "token":
      return { token: outcome.token };
    case "cancelled":
      return "cancelled";
    // Without Google's services there is no native sign-in to offer, so the browser opens without
    // a question.
    case "no-gms":
      return { webFallback: true };
    case "native-failed":
      return { webFallback: true, confirm: outcome.reason };
  }
}

/**
 * The Record type makes the compiler demand an entry for each provider. VK has its own function
 * because its request needs values from the server.
 */
const CREDENTIAL_REQUESTS: Record<ExternalProvider, () => Promise<CredentialOutcome>> = {
  yandex: requestYandexToken,
  google: requestGoogleCredential,
  apple: requestAppleCredential,
};

function confirmWebFallback(title: string, reason: string): Promise<boolean> {
  return new Promise((resolve) => {
    Alert.alert(
      t("auth.webFallbackTitle", { provider: title }),
      `${reason}\n\n${t("auth.webFallbackMessage")}`,
      [
        { text: t("common.cancel"), style: "cancel", onPress: () => resolve(false) },
        { text: t("auth.openBrowser"), onPress: () => resolve(true) },
      ],
      { cancelable: true, onDismiss: () => resolve(false) },
    );
  });
}

async function attempt(
  title: string,
  navigation: SignInNavigation,
  setBusy: SetBusy,
  signIn: (deviceId: string) => Promise<void>,
): Promise<void> {
  setBusy(true);
  try {
    // The device id is fetched inside the try, so a failure there is also reported and the busy
    // state is cleared.
    await signIn(await getOrCreateDeviceId());
  } catch (error) {
    reportExternalError(error, title, navigation);
  } finally {
    setBusy(false);
  }
}

export function startExternalLogin(
  provider: ExternalProvider,
  navigation: SignInNavigation,
  setBusy: SetBusy,
): Promise<void> {
  const title = externalProviderTitle(provider);
  return attempt(title, navigation, setBusy, async (deviceId) => {
    const outcome = await CREDENTIAL_REQUESTS[provider]();
    if (outcome === "cancelled") return;
    if ("token" in outcome) {
      const { token: credential, displayName } = outcome;
      const { data } = await authApi.externalStart({ provider, credential, deviceId, displayName });
      return applyExternalResponse(data, navigation);
    }
    // Asked before the server is, so a refusal leaves no login attempt started there. Without a
    // reason in confirm the question is skipped.
    if (outcome.confirm && !(await confirmWebFallback(title, outcome.confirm))) return;
    const { state, authUrl, verifier } = (await googleWebAuthApi.start(deviceId)).data;
    // The sign-in goes on at that screen; here the attempt is over and busy goes off.
    navigation.navigate("ExternalWebAuth", { title, state, authUrl, verifier, deviceId });
  });
}

export function startVkLogin(navigation: SignInNavigation, setBusy: SetBusy): Promise<void> {
  return attempt(externalProviderTitle("vk"), navigation, setBusy, async (deviceId) => {
    const { state, codeChallenge } = (await vkAuthApi.start(os, deviceId)).data;
    const grant = await requestVkAuthCode(state, codeChallenge);
    if (grant === "cancelled") return;
    const { data } = await vkAuthApi.exchange({
      state,
      code: grant.code,
      vkDeviceId: grant.deviceId,
      deviceId,
    });
    await applyExternalResponse(data, navigation);
  });
}
