/*
 * Runs the flows behind the PIN's row. A press asks accountPinActions what the current state
 * allows, then either runs the sole action or offers a choice. Other actions go to the PinSetup
 * screen, while a forgotten PIN opens a dialog for the password, from which the user can turn to
 * the mailed reset in usePinReset. That reset writes its result into the same store that the row
 * is drawn from.
 */
import { useState } from "react";
import { alertError } from "../../../foundation/errors/alertFailure";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { useMainNavigation } from "../../../routes/routes";
import { accountPinApi } from "../../../session/pin/accountPinApi";
import { useAccountPinStore } from "../../../session/pin/accountPinStore";
import { type AccountPinAction, accountPinActions } from "../../../session/pin/pinRules";
import { whileBusy } from "../../../uikit/forms/busyFlag";
import { removeAccountPin, wouldCloseBackup } from "../pin/accountPin";
import { securityErrorText, usePinReset } from "./usePinReset";

export type PinActions = ReturnType<typeof usePinActions>;

interface ForgottenPin {
  busy: boolean;
  error: string | null;
  closesBackup: boolean;
}

/** Holds everything that a press on the PIN's row can lead to. */
export function usePinActions() {
  const { navigate } = useMainNavigation();
  const { state, load, setState } = useAccountPinStore();
  const reset = usePinReset(setState);
  const [choice, setChoice] = useState<AccountPinAction[] | null>(null);
  const [forgot, setForgot] = useState<ForgottenPin | null>(null);
  const [isBusy, setBusy] = useState(false);

  function open(): void {
    const actions = accountPinActions(state);
    const [first] = actions;
    // A press does nothing while a request is under way or when the state allows no action.
    if (isBusy || !first) return;
    // A list of just "set" opens PinSetup at once, while a list of "change" and "remove" opens the
    // sheet.
    if (actions.length === 1) run(first);
    else setChoice(actions);
  }

  function run(action: AccountPinAction): void {
    // These two actions wait for an answer, so they go through send, which marks the hook as busy
    // and alerts on failure. The rest only navigate, with the action as the screen's mode.
    if (action === "forgot") void send(openForgot);
    else if (action === "cancelReset") void send(() => accountPinApi.cancelReset().then(load));
    else navigate("PinSetup", { mode: action });
  }

  const send = (request: () => Promise<unknown>) =>
    whileBusy(setBusy, request, (error) => alertError(securityErrorText(error)));

  async function openForgot(): Promise<void> {
    // The check is awaited before the dialog opens, so the right hint is there from the start. If
    // the check fails, the dialog stays closed and send alerts.
    setForgot({ busy: false, error: null, closesBackup: await wouldCloseBackup() });
  }

  async function removeByPassword(password: string): Promise<void> {
    // Carried over into each new state, because setForgot replaces the whole object and the hint
    // would otherwise change during the try.
    const closesBackup = forgot?.closesBackup ?? false;
    setForgot({ busy: true, error: null, closesBackup });
    try {
      await removeAccountPin({ password });
      setForgot(null);
      navigate("PinSetup", { mode: "set" });
    } catch (error) {
      setForgot({ busy: false, error: securityErrorText(error), closesBackup });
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
    // Success needs no step here, since the answer held in reset.sent makes the code sheet
    // visible.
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
