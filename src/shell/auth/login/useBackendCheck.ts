import { useEffect } from "react";
import { nativeCodeOf } from "../../../foundation/errors/errorMessage";
import { t } from "../../../foundation/i18n/translate";
import { isRecord } from "../../../foundation/json";
import { toText } from "../../../foundation/toText";
import { Alert } from "../../../foundation/trackedToolkit";
import { healthCheck } from "../../../session/signIn/authApi";

/** Says so at once when the server is out of reach, before anybody blames their password. */
export function useBackendCheck(): void {
  useEffect(() => {
    let isMounted = true;
    healthCheck().catch((error) => {
      if (isMounted) Alert.alert(t("auth.backendUnavailable"), formatPingError(error));
    });
    return () => {
      isMounted = false;
    };
  }, []);
}

/** Everything known of the failure, a fact a line: this is what people pass on to support. */
export function formatPingError(error: unknown): string {
  const { message, response } = isRecord(error) ? error : {};
  const { status, data } = isRecord(response) ? response : {};
  const code = nativeCodeOf(error);
  const lines = [
    message,
    code && t("auth.errorCode", { code }),
    status && `HTTP ${status}`,
    typeof data === "string" ? data : JSON.stringify(data ?? undefined),
  ];
  return lines.filter(Boolean).join("\n") || toText(error);
}
