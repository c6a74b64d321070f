/*
 * Runs the tablet's loop of fetching a code, polling it and fetching the next when it expires.
 */
import { useEffect, useState } from "react";
import { extractApiError } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { wait } from "../../../platform/clock";
import { LINK_POLL_MS } from "../linkCodes";
import { type LinkSession, pollLinkSession, startLinkSession } from "../tabletSide";

/** Keeps a valid code on the screen until the phone has linked this device. A failure stops it until `retry`. */
export function useLinkSession() {
  const [session, setSession] = useState<LinkSession>();
  const [error, setError] = useState<string>();

  useEffect(() => {
    // Setting an error reruns the effect, which stops here; `retry` clears the error, and the next
    // run begins with a new code.
    if (error) return;
    let isCancelled = false;

    async function showCodes(): Promise<void> {
      // Starting as "expired" makes the loop fetch the first code. "linked" ends both loops.
      let status = "expired";
      while (status === "expired" && !isCancelled) {
        const fresh = await startLinkSession();
        // Cancelling cannot break off a request, so the flag is checked again after the waits.
        if (isCancelled) return;
        setSession(fresh);
        do {
          await wait(LINK_POLL_MS);
          if (isCancelled) return;
          status = await pollLinkSession(fresh);
        } while (status === "waiting");
      }
    }

    showCodes().catch(
      (failure) => isCancelled || setError(extractApiError(failure, t("deviceLink.qrFailed"))),
    );
    return () => {
      isCancelled = true;
    };
  }, [error]);

  return { session, error, retry: () => setError(undefined) };
}
