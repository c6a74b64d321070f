import { Alert } from "../../../foundation/trackedToolkit";
import type { AuthNavigation } from "../../../routes/routes";
import { useRecoveryDraftStore } from "../../../session/signIn/recoveryDraft";
import {
  isRecoveryFlowDead,
  type RecoveryStep,
  recoveryErrorMessage,
} from "../../../session/signIn/recoveryRules";

export function leaveRecovery(navigation: AuthNavigation): void {
  useRecoveryDraftStore.getState().clear();
  navigation.popTo("Login");
}

/** An alert after which the flow goes on in one way only. */
export function alertThen(title: string, message: string, onPress: () => unknown): void {
  Alert.alert(title, message, [{ text: "OK", onPress }], { cancelable: false });
}

/** The user stays on the step, unless the server no longer knows this recovery. */
export function alertRecoveryFailure(
  error: unknown,
  fallback: string,
  step: RecoveryStep,
  navigation: AuthNavigation,
): void {
  const { title, message } = recoveryErrorMessage(error, fallback, step);
  if (step !== "email" && isRecoveryFlowDead(error))
    alertThen(title, message, () => leaveRecovery(navigation));
  else Alert.alert(title, message);
}
