/*
 * Leads the primary phone through linking, choosing the step from the stage in the store and from
 * the request held here. While the stage is idle, the code is entered until a request is resolved,
 * and then approval is asked for. After that the run in `phoneSide` writes stages and progress to
 * the store, and the screen only follows them. Leaving resets the store and abandons a link that
 * has not been finished.
 */
import { useEffect, useLayoutEffect, useState } from "react";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { t } from "../../../foundation/i18n/translate";
import { useTheme } from "../../../foundation/theme";
import { ActivityIndicator, View } from "../../../foundation/trackedToolkit";
import { useMainNavigation } from "../../../routes/routes";
import { useAuthStore } from "../../../session/account/authStore";
import { Note } from "../../../uikit/forms/Note";
import {
  IconCheck,
  IconDevice,
  IconShieldAlert,
  InlineNotice,
  PrimaryButton,
  SecondaryButton,
} from "../../../uikit/UiKit";
import { BackupProgressBar } from "../../backup/BackupProgressBar";
import { useDevicesStore } from "../../devices/devicesStore";
import { FlowHeading, FlowPage } from "../../FlowPage";
import { RoundBadge } from "../../RoundBadge";
import { isLinkUnderWay, type LinkPhoneStage, useDeviceLinkStore } from "../deviceLinkStore";
import { abandonLinkRun, approveLink, type ResolvedLinkRequest, retryHistory } from "../phoneSide";
import { linkDeviceTitle, linkPhoneStageLine } from "../texts";
import { CodeStep } from "./CodeStep";

/** On the primary phone: the code of a tablet is entered, the tablet approved, and the history sent. */
export function LinkDeviceScreen() {
  const userId = useAuthStore((state) => state.user?.id);
  const stage = useDeviceLinkStore((state) => state.phoneStage);
  // It is read only while the stage is idle. A run that ends in "failed" does not bring the code
  // step back; the user leaves and opens the screen anew.
  const [resolved, setResolved] = useState<ResolvedLinkRequest>();

  // A layout effect runs before the paint, so a stage left in the store by an earlier visit does
  // not flash up.
  useLayoutEffect(() => {
    useDeviceLinkStore.getState().reset();
    return leaveLink;
  }, []);

  useEffect(() => {
    // The new tablet should appear in the list of devices. The effect hangs on the kind alone, so
    // it refreshes once on each arrival at "done".
    if (stage.kind === "done") bestEffort(useDevicesStore.getState().refresh({ silent: true }));
  }, [stage.kind]);

  // This return must stay below the hooks, which React needs in the same order on every render.
  if (!userId) return null;
  return (
    <FlowPage underHeader>
      {stage.kind !== "idle" && <ProgressStep stage={stage} />}
      {stage.kind === "idle" && resolved && <ApprovalStep resolved={resolved} />}
      {stage.kind === "idle" && !resolved && <CodeStep onResolved={setResolved} />}
    </FlowPage>
  );
}

/** The tablet must not go on waiting for a history that nobody will send. */
function leaveLink(): void {
  const { phoneStage, reset } = useDeviceLinkStore.getState();
  // After "historyFailed" the tablet is already in and may still be waiting, so it has to be told
  // as well. The run is abandoned before the reset, because from then on its late stages are
  // dropped and cannot overwrite the idle state.
  if (isLinkUnderWay(phoneStage) || phoneStage.kind === "historyFailed") abandonLinkRun();
  reset();
}

function ApprovalStep({ resolved }: { resolved: ResolvedLinkRequest }) {
  const navigation = useMainNavigation();
  const device = linkDeviceTitle(resolved.request.device);
  return (
    <>
      <FlowHeading
        picture={<RoundBadge Icon={IconDevice} />}
        title={t("deviceLink.confirmTitle", { device })}
      />
      <InlineNotice text={t("deviceLink.confirmWarning")} />
      <PrimaryButton title={t("deviceLink.approve")} onPress={() => approveLink(resolved)} />
      <SecondaryButton title={t("common.cancel")} onPress={() => navigation.goBack()} />
    </>
  );
}

function ProgressStep({ stage }: { stage: LinkPhoneStage }) {
  const { colors } = useTheme();
  const navigation = useMainNavigation();
  // The run sets it back to null when a delivery ends, well or badly, which takes the bar away.
  const progress = useDeviceLinkStore((state) => state.progress);
  const picture = isLinkUnderWay(stage) ? (
    <ActivityIndicator size="large" color={colors.brand} />
  ) : (
    <RoundBadge Icon={stage.kind === "done" ? IconCheck : IconShieldAlert} />
  );
  // After a failed history the retry is the main button, so the one that leaves steps back to the
  // secondary style.
  const Done = stage.kind === "historyFailed" ? SecondaryButton : PrimaryButton;

  return (
    <>
      <View accessibilityLiveRegion="polite">
        <FlowHeading picture={picture} text={linkPhoneStageLine(stage) ?? undefined} />
      </View>
      {progress && <BackupProgressBar progress={progress} />}
      {stage.kind === "sending" && <Note>{t("deviceLink.keepOpen")}</Note>}
      {stage.kind === "historyFailed" && (
        <PrimaryButton title={t("deviceLink.retryHistory")} onPress={() => retryHistory(stage)} />
      )}
      {!isLinkUnderWay(stage) && <Done title={t("common.done")} onPress={() => navigation.goBack()} />}
    </>
  );
}
