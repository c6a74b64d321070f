/*
 * Builds the page that a phone shows while its switch waits for confirmation. The pending record
 * goes through waitingLayout, whose result picks one heading (moving, contested or countdown) and
 * the cards for confirming sooner. All controls that act share the one action passed in, so a
 * running step disables the others. Beside the drawing, two hooks work on the same record: one
 * registers this phone's transfer key, the other polls while the old phone is handing over.
 * Neither gives the page a result directly; news comes back as a new pending prop.
 */
import { useEffect, useState } from "react";
import { untilDone } from "../../../foundation/async/retries";
import { t } from "../../../foundation/i18n/translate";
import { makeStyles, radius, spacing, useTheme } from "../../../foundation/theme";
import { View } from "../../../foundation/trackedToolkit";
import { useLatest } from "../../../foundation/useLatest";
import { setRepeating } from "../../../platform/clock";
import { useAuthStore } from "../../../session/account/authStore";
import {
  contestedNotice,
  deviceTitle,
  timeLeftLine,
  waitingLayout,
  waitProgress,
} from "../../../session/account/primarySwitchView";
import { serverClock } from "../../../session/serverClock";
import { Note } from "../../../uikit/forms/Note";
import { IconCard, IconClock, IconDevice, IconShield, SecondaryButton } from "../../../uikit/UiKit";
import type { PrimarySwitchPending } from "../../../wire/account";
import { FlowHeading } from "../../FlowPage";
import { RoundBadge } from "../../RoundBadge";
import { ShownCode } from "../../ShownCode";
import { refreshPrimarySwitch } from "../refreshPrimarySwitch";
import { prepareAsNewDevice } from "../switchFlows";
import { PhoneCard } from "./PhoneCard";
import { PinCard } from "./PinCard";
import { TransferProgress } from "./TransferProgress";
import { useSafetyCode } from "./useSafetyCode";
import type { SwitchAction } from "./useSwitchAction";

const CLOCK_TICK_MS = 30_000;
const HAND_OVER_POLL_MS = 5000;

interface WaitingViewProps {
  pending: PrimarySwitchPending;
  action: SwitchAction;
  onRecover(): void;
}

/** Shows how long this phone has to wait, and every way to confirm it sooner. */
export function WaitingView({ pending, action, onRecover }: WaitingViewProps) {
  const layout = waitingLayout(pending);
  // Either false or the props of a heading, so it serves both as the condition and as what is
  // spread into FlowHeading. Recovery by email hangs on it too, and is offered in no other mode.
  const contested = layout.mode === "contested" && contestedNotice(pending);
  useTransferKey(pending);
  // The comparison turns a missing flag into false, and then nothing is polled.
  useHandOver(pending.isHandedOver === true);

  return (
    <>
      {layout.mode === "moving" && (
        <FlowHeading
          picture={<RoundBadge Icon={IconDevice} />}
          title={t("primarySwitch.movingTitle")}
          text={t("primarySwitch.movingText")}
        />
      )}
      {contested && <FlowHeading picture={<RoundBadge Icon={IconShield} />} {...contested} />}
      {layout.mode === "timer" && <Countdown pending={pending} />}
      <TransferProgress />
      <View>
        {layout.phone && <PhoneCard offered={pending.phoneMethods} action={action} />}
        {layout.pin && <PinCard switchId={pending.switchId} action={action} />}
        {layout.oldDevice && <OldPhoneCard pending={pending} />}
      </View>
      {contested && (
        <SecondaryButton
          title={t("primarySwitch.recoverByEmail")}
          disabled={action.busy}
          onPress={onRecover}
        />
      )}
      {!contested && layout.setupHint && <Note>{t("primarySwitch.setupHint")}</Note>}
    </>
  );
}

function useTransferKey(pending: PrimarySwitchPending): void {
  const userId = useAuthStore((state) => state.user?.id);
  // The effect reads the record through this ref, so a poll that brings an equal switch and key in
  // a new object does not restart the registration.
  const latest = useLatest(pending);
  const { switchId, transferKey } = pending;
  // Runs anew only for another user, switch or key. When the registered key comes back in the
  // record, it runs once more, and prepareAsNewDevice then finds its own public key there and
  // returns without a call to the server.
  useEffect(() => {
    if (!userId) return;
    // What untilDone returns becomes the effect's cleanup, which React runs at unmount and before
    // the next run.
    return untilDone(
      () => prepareAsNewDevice({ ...latest.current, switchId, transferKey }),
      "[primary] ключ переноса не отправлен:",
    );
  }, [userId, switchId, transferKey, latest]);
}

/** Nobody tells when the old phone falls silent, so that other confirmations count again. */
function useHandOver(isUnderWay: boolean): void {
  // The cleanup of the interval is returned to React, so polling ends with the hand-over or with
  // the page, whichever comes first.
  useEffect(
    () => (isUnderWay ? setRepeating(() => void refreshPrimarySwitch(), HAND_OVER_POLL_MS) : undefined),
    [isUnderWay],
  );
}

function Countdown({ pending: { createdAt, autoCompleteAt, oldDevice } }: { pending: PrimarySwitchPending }) {
  const { colors } = useTheme();
  const styles = useStyles();
  // The function itself is passed, not its result: React calls it once, for the first render, and
  // later values come from the ticks.
  const [time, setTime] = useState(serverClock.now);
  useEffect(() => setRepeating(() => setTime(serverClock.now()), CLOCK_TICK_MS), []);
  // A progress of 0.424 gives 42 and so a bar of 42%. It is computed from the same time as the
  // line in the title, so that both move on together.
  const percent = Math.round(100 * waitProgress(createdAt, autoCompleteAt, time));

  return (
    <>
      <FlowHeading
        picture={<RoundBadge Icon={IconClock} />}
        title={t("primarySwitch.timerTitle", { time: timeLeftLine(autoCompleteAt, time) })}
        text={t("primarySwitch.timerText")}
      />
      <View style={styles.track}>
        <View style={[styles.fill, { width: `${percent}%` }]} />
      </View>
      <IconCard
        icon={<IconShield color={colors.brand} size={22} />}
        title={t("primarySwitch.whyWaitTitle")}
        text={t("primarySwitch.whyWaitText", { device: deviceTitle(oldDevice) })}
      />
      <Note>{t("primarySwitch.speedUp")}</Note>
    </>
  );
}

function OldPhoneCard({ pending }: { pending: PrimarySwitchPending }) {
  const { colors } = useTheme();
  // Undefined until the code of the present key has been computed, and the card is drawn meanwhile
  // all the same.
  const code = useSafetyCode(pending.transferKey);
  return (
    <IconCard
      icon={<IconDevice color={colors.brand} size={22} />}
      title={t("primarySwitch.oldDeviceTitle")}
      text={t("primarySwitch.oldDeviceText", { device: deviceTitle(pending.oldDevice) })}
    >
      <ShownCode hint={t("primarySwitch.safetyHint")} code={code} />
    </IconCard>
  );
}

/**
 * The hidden overflow cuts the fill to the track's rounded ends, as the fill has no radius of its
 * own.
 */
const useStyles = makeStyles(({ colors }) => ({
  track: {
    height: 4,
    marginBottom: spacing.sm,
    borderRadius: radius.pill,
    backgroundColor: colors.border,
    overflow: "hidden",
  },
  fill: { height: "100%", backgroundColor: colors.brand },
}));
