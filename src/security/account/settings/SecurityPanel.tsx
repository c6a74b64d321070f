/*
 * Draws the settings rows for the password, the PIN and the deletion of the account, and hosts the
 * dialogs that the PIN's row leads to. Two checks decide what can be pressed: whether this device
 * may manage the PIN, and whether the user's role has its credentials locked. The PIN's state
 * comes from a shared store that is loaded again on focus and on a return to the foreground. A
 * press on the PIN's row goes to usePinActions, whose state then decides which dialog is visible.
 */
import { t } from "../../../foundation/i18n/translate";
import { onForeground } from "../../../foundation/onForeground";
import { spacing } from "../../../foundation/theme";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { useFocusEffect } from "../../../platform/navigation";
import { useMainNavigation } from "../../../routes/routes";
import { useAuthStore } from "../../../session/account/authStore";
import { useAccountPinStore } from "../../../session/pin/accountPinStore";
import { canManagePin, credentialsAccess } from "../../../session/pin/pinRules";
import { accountPinLine } from "../../../session/pin/pinTexts";
import { ChoiceSheet } from "../../../uikit/modals/ChoiceSheet";
import { SettingsRow } from "../../../uikit/rows/settingsRows";
import { usePinPause } from "../../../uikit/timers/usePinPause";
import {
  IconClose,
  IconKey,
  IconPencil,
  IconRestore,
  IconShield,
  IconTrash,
  InlineNotice,
  Panel,
  PanelDivider,
} from "../../../uikit/UiKit";
import { DEFAULT_EMAIL_CODE_LENGTH } from "../proof/proofRules";
import { EmailCodeSheet } from "./EmailCodeSheet";
import { PinForgotSheet } from "./PinForgotSheet";
import { type PinActions, usePinActions } from "./usePinActions";

/**
 * The keys have to cover every AccountPinAction, because PinDialogs looks up the label and the
 * icon by action.
 */
const PIN_CHOICES = {
  set: { label: "security.pinSetAction", Icon: IconShield },
  change: { label: "security.pinChange", Icon: IconPencil },
  remove: { label: "security.pinRemove", Icon: IconTrash },
  forgot: { label: "security.pinForgot", Icon: IconRestore },
  cancelReset: { label: "security.cancelReset", Icon: IconClose },
} as const;

/** No update tells that the wait of a PIN's reset is over. */
function followPin(): () => void {
  // This function stands outside the component to keep one identity. The panel redraws each second
  // during a wait, and a new function each time would make the focus effect, and with it the load,
  // run again.
  const { load } = useAccountPinStore.getState();
  void load();
  // The returned function becomes the cleanup of the focus effect, so the foreground listener
  // lasts only as long as the focus.
  return onForeground(() => void load());
}

export function SecurityPanel() {
  const { navigate } = useMainNavigation();
  const canManage = useAuthStore(({ deviceRole, linked }) => canManagePin(deviceRole, linked));
  const access = credentialsAccess(useAuthStore((auth) => auth.user?.role));
  const { state, retryAt } = useAccountPinStore();
  const pinActions = usePinActions();
  useFocusEffect(followPin);
  // This redraws the row each second, so that the wait in its subtitle counts down.
  usePinPause(retryAt);

  const lockReason = access.state === "locked" ? access.reason : undefined;
  const canChange = canManage && !lockReason;
  // The two refusals look different. A lock by role disables the row and puts its reason in place
  // of the subtitle. A device that may not manage the PIN keeps the normal subtitle and loses just
  // the chevron and the press, while the notice under the panel explains why.
  const credentialRow = (subtitle: string, onPress: () => void) => ({
    subtitle: lockReason ?? subtitle,
    disabled: lockReason !== undefined,
    chevron: canChange,
    onPress: canChange ? onPress : undefined,
  });

  // The row for deletion depends on canManage alone, and a lock of the credentials does not affect
  // it.
  return (
    <>
      <Panel>
        <SettingsRow
          Icon={IconKey}
          title={t("security.passwordTitle")}
          {...credentialRow(t("security.passwordHint"), () => navigate("PasswordSetup"))}
        />
        <PanelDivider />
        <SettingsRow
          Icon={IconShield}
          title={t("security.pinTitle")}
          {...credentialRow(accountPinLine(state), pinActions.open)}
        />
      </Panel>
      {!canManage && (
        <View style={styles.notice}>
          <InlineNotice text={t("security.notPrimary")} />
        </View>
      )}
      <Panel>
        <SettingsRow
          Icon={IconTrash}
          tone="danger"
          title={t("deleteAccount.title")}
          subtitle={t(canManage ? "deleteAccount.rowHint" : "deleteAccount.notPrimary")}
          chevron={canManage}
          onPress={canManage ? () => navigate("DeleteAccount") : undefined}
        />
      </Panel>
      <PinDialogs actions={pinActions} />
    </>
  );
}

function PinDialogs({ actions }: { actions: PinActions }) {
  const { choice, forgot, reset } = actions;
  const items = (choice ?? []).map((action) => ({
    key: action,
    label: t(PIN_CHOICES[action].label),
    Icon: PIN_CHOICES[action].Icon,
    destructive: action === "remove",
    onPress: () => actions.run(action),
  }));
  // The values after ?? fill in while a sheet is closed and its state is null. For the code sheet
  // they also cover an answer without length or delivered: a missing delivered counts as true, so
  // the hint about a failed delivery needs an explicit false.
  return (
    <>
      <ChoiceSheet visible={choice !== null} items={items} onClose={actions.closeChoice} />
      <PinForgotSheet
        visible={forgot !== null}
        closesBackup={forgot?.closesBackup ?? false}
        busy={forgot?.busy ?? false}
        error={forgot?.error ?? null}
        onSubmit={actions.removeByPassword}
        onByEmail={actions.startReset}
        onCancel={actions.closeForgot}
      />
      <EmailCodeSheet
        visible={reset.sent !== null}
        title={t("pin.codeTitle")}
        length={reset.sent?.length ?? DEFAULT_EMAIL_CODE_LENGTH}
        delivered={reset.sent?.delivered ?? true}
        busy={reset.busy}
        error={reset.error}
        onSubmit={reset.submit}
        onCancel={reset.cancel}
      />
    </>
  );
}

const styles = StyleSheet.create({ notice: { marginTop: spacing.lg, marginHorizontal: spacing.lg } });
