import { alertFailure } from "../../../foundation/errors/alertFailure";
import { t } from "../../../foundation/i18n/translate";
import { useBusyFlag, whileBusy } from "../../../uikit/forms/busyFlag";

export function alertSwitchFailure(error: unknown): void {
  alertFailure(error, t("screens.loadFailedHint"), t("primarySwitch.failed"));
}

export type SwitchAction = ReturnType<typeof useSwitchAction>;

/** A screen of the switch does one thing at a time, and all its controls are inert meanwhile. */
export function useSwitchAction() {
  const { loading, setLoading } = useBusyFlag();
  return {
    busy: loading,
    run: (action: () => Promise<unknown>) => whileBusy(setLoading, action, alertSwitchFailure),
  };
}
