/*
 * Shows how far the start-up steps have come, as a bar and a list of rows in a card over the app.
 * Everything is read from the bootstrap store, and the buttons only call the runner. The bar
 * counts the required steps alone, while the list has the optional ones too, in the order of
 * BOOTSTRAP_STEPS.
 */
import { useEffect } from "react";
import { t } from "../../foundation/i18n/translate";
import { coverScreens } from "../../foundation/inSight";
import { makeStyles, radius, spacing } from "../../foundation/theme";
import { ScrollView, View } from "../../foundation/trackedToolkit";
import { type BootstrapStepState, useBootstrapStore } from "../../session/account/bootstrapStore";
import { CheckRow, PrimaryButton, SecondaryButton } from "../../uikit/UiKit";
import { dismissBootstrap, retryBootstrap } from "../startup/bootstrap/runner";
import { BOOTSTRAP_STEPS } from "../startup/bootstrap/steps";
import { CardText, OverlayCard } from "./OverlayCard";

export function BootstrapScreen() {
  // A step without a state here gets no row.
  const steps = useBootstrapStore((state) => state.steps);
  // Either is enough: a stall brings out the buttons even though the phase has not failed.
  const isStuck = useBootstrapStore(({ phase, stalled }) => phase === "failed" || stalled);
  const styles = useStyles();
  const percent = percentDone(Object.values(steps));
  // Passed as the effect itself, so whatever it returns serves as the clean-up when the card goes.
  useEffect(coverScreens, []);

  return (
    <OverlayCard title={t("bootstrap.title")}>
      <CardText>{t("bootstrap.subtitle")}</CardText>
      <View role="progressbar" aria-label={t("bootstrap.title")} aria-valuenow={percent} style={styles.track}>
        <View style={[styles.fill, { width: `${percent}%` }]} />
      </View>
      <ScrollView style={styles.rows}>
        {BOOTSTRAP_STEPS.map(({ id }) => steps[id] && <StepRow key={id} id={id} step={steps[id]} />)}
      </ScrollView>
      {isStuck && (
        <View style={styles.actions}>
          <CardText>{t("bootstrap.stalled")}</CardText>
          <PrimaryButton title={t("bootstrap.retry")} onPress={retryBootstrap} />
          <SecondaryButton title={t("bootstrap.continue")} onPress={dismissBootstrap} />
        </View>
      )}
    </OverlayCard>
  );
}

function StepRow({ id, step }: { id: string; step: BootstrapStepState }) {
  return <CheckRow status={step.status} label={t(`bootstrap.step.${id}`) ?? id} note={noteOf(step)} />;
}

function noteOf({ status, error }: BootstrapStepState): string | undefined {
  // An empty error text also falls back on the general wording, which ?? would not do.
  if (status === "failed") return error || t("bootstrap.stepFailed");
  return status === "skipped" ? t("bootstrap.stepSkipped") : undefined;
}

/** Of the required steps; one that failed or was skipped is over too. */
function percentDone(steps: readonly BootstrapStepState[]): number {
  const required = steps.filter((step) => step.required);
  // With three required steps, one failed, one skipped and one running, two are over: 100 * 2 / 3
  // rounds to 67.
  const over = required.filter(({ status }) => status !== "pending" && status !== "running");
  // Without required steps the division would give NaN, and that would end up in the bar's width.
  return required.length === 0 ? 0 : Math.round((100 * over.length) / required.length);
}

const useStyles = makeStyles(({ colors }) => ({
  track: { height: 4, borderRadius: radius.pill, backgroundColor: colors.border, overflow: "hidden" },
  fill: { height: "100%", backgroundColor: colors.brand },
  rows: { flexGrow: 0 },
  actions: { gap: spacing.sm },
}));
