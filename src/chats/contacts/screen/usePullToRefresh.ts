/*
 * Reads the contact lists again on a pull and keeps the spinner flag and the error text for the
 * screen.
 */
import { useState } from "react";
import { alertFailure } from "../../../foundation/errors/alertFailure";
import { extractApiError } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { useContactsStore } from "../contactsStore";

/** `loadError` stays until a pull succeeds. */
export function usePullToRefresh() {
  const [pulling, setPulling] = useState(false);
  const [loadError, setLoadError] = useState<string>();

  async function pull() {
    setPulling(true);
    try {
      await useContactsStore.getState().refresh();
      setLoadError(undefined);
    } catch (error) {
      // The failure is both kept as text on the screen and raised as an alert.
      setLoadError(extractApiError(error, t("contacts.loadFailed")));
      alertFailure(error, t("contacts.loadFailed"));
    } finally {
      // Runs after success and failure alike, so the spinner cannot stay on.
      setPulling(false);
    }
  }

  return { pulling, loadError, pull };
}
