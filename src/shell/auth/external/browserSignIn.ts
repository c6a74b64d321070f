import { extractApiError } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { onForeground } from "../../../foundation/onForeground";
import { Linking } from "../../../foundation/trackedToolkit";
import { setTimer } from "../../../platform/clock";
import { googleWebAuthApi } from "../../../session/signIn/externalAuthApi";
import { describeExternalError } from "../../../session/signIn/externalErrors";
import { extractExchangeCode } from "../../../session/signIn/identityProviders";
import type { SignInRoutes } from "../../../session/signIn/signInNavigation";
import type { AuthResult } from "../../../wire/auth";

const POLL_INTERVAL_MS = 2000;

interface Listener {
  /** Whether the browser has done its part and only the way back is left. */
  onReady(ready: boolean): void;
  onResult(result: AuthResult): Promise<void>;
  onFailure(text: string): void;
}

/** The link that started the app stays for the life of the process, and would spoil every later attempt. */
const spentCodes = new Set<string>();

/**
 * Waits for the browser to come back with a code, and exchanges that. The poll never signs in: it only tells
 * how far the browser is. Returns the function that stops it, after which the listener hears nothing more.
 */
export function followBrowserSignIn(
  { title, state, verifier, deviceId }: SignInRoutes["ExternalWebAuth"],
  listener: Listener,
): () => void {
  let phase: "waiting" | "finished" | "stopped" = "waiting";
  let cancelPoll = () => {};
  const isWaiting = () => phase === "waiting";
  const isStopped = () => phase === "stopped";

  function fail(text: string): void {
    phase = "finished";
    listener.onFailure(text);
  }

  async function poll(): Promise<void> {
    cancelPoll();
    if (!isWaiting()) return;
    try {
      const { data } = await googleWebAuthApi.result(state);
      if (!isWaiting()) return;
      if (data.status === "expired") return fail(extractApiError({ body: data }, t("auth.webAuthExpired")));
      listener.onReady(data.status === "ready");
      // A return to the foreground may have started a second poll beside this one.
      cancelPoll();
      cancelPoll = setTimer(() => void poll(), POLL_INTERVAL_MS);
    } catch (error) {
      if (isWaiting()) fail(describeExternalError(error, title));
    }
  }

  async function handleUrl(url: string | null | undefined): Promise<void> {
    const code = url && extractExchangeCode(url);
    if (!code || spentCodes.has(code) || !isWaiting()) return;
    spentCodes.add(code);
    phase = "finished";
    try {
      const { data } = await googleWebAuthApi.exchange({ code, verifier, deviceId });
      if (!isStopped()) await listener.onResult(data);
    } catch (error) {
      if (!isStopped()) fail(describeExternalError(error, title));
    }
  }

  const links = Linking.addEventListener("url", ({ url }) => void handleUrl(url));
  const stopForeground = onForeground(() => void poll());
  void Linking.getInitialURL().then(handleUrl);
  void poll();

  return () => {
    phase = "stopped";
    cancelPoll();
    links.remove();
    stopForeground();
  };
}
