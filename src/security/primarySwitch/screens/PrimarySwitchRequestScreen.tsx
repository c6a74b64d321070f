import { useEffect, useState } from "react";
import { untilDone } from "../../../foundation/async/retries";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { useIsFocused } from "../../../platform/navigation";
import { useMainNavigation } from "../../../routes/routes";
import { useAuthStore } from "../../../session/account/authStore";
import { deviceTitle, switchView } from "../../../session/account/primarySwitchView";
import { isRefused } from "../../../session/transport/untilAnswered";
import { useBackKey } from "../../../uikit/frames/useBackKey";
import { confirmDestructive } from "../../../uikit/modals/confirmDestructive";
import { BrandMascot, InlineNotice, PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import type { PrimarySwitchPending } from "../../../wire/account";
import { fetchSavedBackup } from "../../backup/backupApi";
import { FlowHeading, FlowPage } from "../../FlowPage";
import { ShownCode } from "../../ShownCode";
import { primarySwitchApi } from "../primarySwitchApi";
import { usePrimarySwitchStore } from "../primarySwitchStore";
import { approveWithoutTransfer, approveWithTransfer, cancelSwitch } from "../switchFlows";
import { TransferProgress } from "./TransferProgress";
import { useSafetyCode } from "./useSafetyCode";
import { type SwitchAction, useSwitchAction } from "./useSwitchAction";

/** The primary phone is asked whether another one may take its place. */
export function PrimarySwitchRequestScreen() {
  const navigation = useMainNavigation();
  const userId = useAuthStore((state) => state.user?.id);
  const view = switchView(usePrimarySwitchStore((store) => store.state));
  const action = useSwitchAction();
  const [unansweredDenial, setUnansweredDenial] = useState<PrimarySwitchPending>();
  useBackKey(true, () => undefined);

  // The switch is gone as soon as the server has heard of the denial, but the answer tells what the intruder knew.
  const pending = view.kind === "asked" ? view.pending : unansweredDenial;
  // After a denial the screen that took this one's place is in front, and must stay.
  const isOver = useIsFocused() && !pending && !action.busy;
  useEffect(() => {
    if (isOver && navigation.canGoBack()) navigation.goBack();
  }, [isOver, navigation]);

  if (!pending || !userId) return null;

  const deny = () =>
    action.run(async () => {
      setUnansweredDenial(pending);
      try {
        const denied = await cancelSwitch(pending);
        setUnansweredDenial(undefined);
        // This screen has closed when the other phone withdrew while the user was asked to confirm.
        const show = navigation.isFocused() ? navigation.replace : navigation.navigate;
        if (denied) show("PrimarySwitchDenied", { denied });
      } catch (error) {
        if (isRefused(error)) setUnansweredDenial(undefined);
        throw error;
      }
    });
  return <Question pending={pending} action={action} deny={deny} />;
}

interface QuestionProps {
  pending: PrimarySwitchPending;
  action: SwitchAction;
  deny(): Promise<void>;
}

function Question({ pending, action, deny }: QuestionProps) {
  const { run } = action;
  const code = useSafetyCode(pending.transferKey);
  const isTransferring = usePrimarySwitchStore((store) => store.progress !== null);
  // New texts draw the screen anew, and the transfer goes on meanwhile.
  const busy = action.busy || isTransferring;
  useTransferEnd(pending.switchId, pending.isHandedOver === true && !busy);

  const moveChats = () => run(() => approveWithTransfer(pending).then(signOutAsReplaced));
  const leaveChats = () => run(() => approveWithoutTransfer(pending).then(signOutAsReplaced));

  return (
    <FlowPage>
      <FlowHeading
        picture={<BrandMascot height={110} />}
        title={t("primarySwitch.askTitle")}
        text={t("primarySwitch.askText", { device: deviceTitle(pending.newDevice) })}
      />
      {code ? (
        <ShownCode hint={t("primarySwitch.safetyHint")} code={code} />
      ) : (
        <InlineNotice text={t("primarySwitch.transferWaitKey")} />
      )}
      <TransferProgress />
      <PrimaryButton
        title={t("primarySwitch.transfer")}
        loading={isTransferring}
        disabled={busy || !pending.transferKey}
        onPress={moveChats}
      />
      <SecondaryButton
        title={t("primarySwitch.noTransfer")}
        disabled={busy}
        onPress={() => run(async () => confirmNoTransfer((await fetchSavedBackup()) !== null, leaveChats))}
      />
      <SecondaryButton
        variant="dangerOutline"
        title={t("primarySwitch.deny")}
        disabled={busy}
        onPress={() => confirmDenial(deny)}
      />
    </FlowPage>
  );
}

/** After a failure or a restart, the new phone would go on waiting for chats that nobody sends. */
function useTransferEnd(switchId: string, hasStopped: boolean): void {
  useEffect(
    () =>
      hasStopped
        ? untilDone(() => primarySwitchApi.cancelTransfer(switchId), "[primary] конец переноса не сообщён:")
        : undefined,
    [switchId, hasStopped],
  );
}

/** The server has ended this session already. The chats stay on the phone. */
function signOutAsReplaced(): Promise<void> {
  useAuthStore.setState({ sessionEndReason: "replaced" });
  return useAuthStore.getState().clearAuth({ notifyServer: false });
}

function confirmNoTransfer(hasBackup: boolean, onPress: () => unknown): void {
  const text = t(hasBackup ? "primarySwitch.noTransferConfirmText" : "primarySwitch.noTransferNoBackupText");
  Alert.alert(t("primarySwitch.noTransferConfirmTitle"), text, [
    { text: t("common.cancel"), style: "cancel" },
    { text: t("primarySwitch.noTransfer"), onPress },
  ]);
}

function confirmDenial(deny: () => unknown): void {
  const question = {
    title: t("primarySwitch.denyConfirmTitle"),
    message: t("primarySwitch.denyConfirmText"),
    button: t("primarySwitch.deny"),
  };
  confirmDestructive(question, deny);
}
