/*
 * Holds the state of one sign-in approval, from the lookup of the request to its acceptance. Each
 * step replaces the whole state object, so a new try also clears the last error, and request has
 * to be passed along to stay on screen.
 */
import { useEffect, useRef, useState } from "react";
import { extractApiError } from "../../foundation/errors/apiError";
import { t } from "../../foundation/i18n/translate";
import type { AdminLoginRequest, TokenOrCode } from "../../wire/linking";
import { adminLoginApi } from "./adminLoginApi";

/**
 * An empty object means that the lookup is still running.
 */
interface AdminLogin {
  request?: AdminLoginRequest;
  error?: string;
  status?: "accepting" | "accepted";
}

/** Looks up which browser asks, and approves it. */
export function useAdminLogin(query: TokenOrCode) {
  const [login, setLogin] = useState<AdminLogin>({});
  // A second press can come before the button is drawn as busy.
  const isAccepting = useRef(false);

  useEffect(() => {
    // Cleared when the query changes or the screen goes, so a late answer cannot replace the
    // request now shown.
    let isWanted = true;
    const show = (found: AdminLogin) => isWanted && setLogin(found);
    setLogin({});
    adminLoginApi.getRequest(query).then(
      ({ data }) => show({ request: data }),
      (failure) => show({ error: extractApiError(failure, t("adminLogin.requestFailed")) }),
    );
    return () => {
      isWanted = false;
    };
  }, [query]);

  async function accept(): Promise<void> {
    const { request } = login;
    if (!request || isAccepting.current) return;
    isAccepting.current = true;
    setLogin({ request, status: "accepting" });
    try {
      await adminLoginApi.accept(request.requestId);
      setLogin({ request, status: "accepted" });
    } catch (failure) {
      // Without a status the button stops loading, and the kept request allows another try.
      setLogin({ request, error: extractApiError(failure, t("adminLogin.acceptFailed")) });
    } finally {
      isAccepting.current = false;
    }
  }

  return { ...login, accept };
}
