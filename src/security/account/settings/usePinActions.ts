import { useState } from "react";
import { alertError } from "../../../foundation/errors/alertFailure";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { useMainNavigation } from "../../../routes/routes";
import { accountPinApi } from "../../../session/pin/accountPinApi";
import { useAccountPinStore } from "../../../session/pin/accountPinStore";
import { type AccountPinAction, accountPinActions } from "../../../session/pin/pinRules";
import { whileBusy } from "../../../uikit/forms/busyFlag";
import { removeAccountPin } from "../pin/accountPin";
import { securityErrorText, usePinReset } from "./usePinReset";

export type PinActions = ReturnType<typeof usePinActions>;

/** Holds everything that a press on the PIN's row can lead to. */
export function usePinActions() {
  const { navigate } = useMainNavigation();
  const { state, load, setState } = useAccountPinStore();
  const reset = usePinReset(setState);
  const [choice, setChoice] = useState<AccountPinAction[] | null>(null);
  const [forgot, setForgot] = useState<{ busy: boolean; error: string | null } | null>(null);
  const [isCancelling, setCancelling] = useState(false);

  function open(): void {
    const actions = accountPinActions(state);
    const [first] = actions;
    if (isCancelling || !first) return;
    if (actions.length === 1) run(first);
    else setChoice(actions);
  }

  function run(action: AccountPinAction): void {
    if (action === "forgot") setForgot({ busy: false, error: null });
    else if (action === "cancelReset") void cancelReset();
    else navigate("PinSetup", { mode: action });
  }

  function cancelReset(): Promise<void> {
    const request = () => accountPinApi.cancelReset().then(load);
    return whileBusy(setCancelling, request, (error) => alertError(securityErrorText(error)));
  }

  async function removeByPassword(password: string): Promise<void> {
    setForgot({ busy: true, error: null });
    try {
      await removeAccountPin({ password });
      setForgot(null);
      navigate("PinSetup", { mode: "set" });
    } catch (error) {
      setForgot({ busy: false, error: securityErrorText(error) });
    }
  }

  function startReset(): void {
    setForgot(null);
    Alert.alert(t("pin.resetTitle"), t("pin.resetText"), [
      { text: t("common.cancel"), style: "cancel" },
      { text: t("pin.resetSend"), onPress: () => void sendResetCode() },
    ]);
  }

  async function sendResetCode(): Promise<void> {
    const failure = await reset.start();
    if (failure) Alert.alert(t("security.failed"), failure);
  }

  return {
    open,
    run,
    choice,
    closeChoice: () => setChoice(null),
    forgot,
    closeForgot: () => setForgot(null),
    removeByPassword,
    startReset,
    reset,
  };
}
