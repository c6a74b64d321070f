/*
 * Shows the report dialog and picks the one view that fits the state of the report. The state
 * lives in `useReportFlow`, and the views here read it and call its actions without keeping any of
 * their own. The user goes from the form to a confirmation and, if the flow then names somebody,
 * to an offer to block that person.
 */
import { resolveMemberName } from "../../chatdata/directory/memberName";
import { t } from "../../foundation/i18n/translate";
import { StyleSheet } from "../../foundation/trackedToolkit";
import { DialogModal } from "../../uikit/modals/DialogModal";
import { PrimaryButton, SecondaryButton } from "../../uikit/UiKit";
import { usePersonLookup } from "../contacts/personLookup";
import { Paragraph, Problem, Title } from "./dialogTexts";
import type { ReportTarget } from "./evidence";
import { ReportForm } from "./ReportForm";
import { type ReportFlow, type ReportFlowOptions, useReportFlow } from "./useReportFlow";

/**
 * The type parameter lets the outer dialog accept null while the body is given a real target.
 */
interface ReportDialogProps<Target> extends ReportFlowOptions {
  target: Target;
  onClose(): void;
}

/** Shown while there is a target. Closing it discards whatever was chosen and typed. */
export function ReportDialog({ target, ...props }: ReportDialogProps<ReportTarget | null>) {
  if (!target) return null;
  return (
    <DialogModal visible onClose={props.onClose} cardStyle={styles.card}>
      <ReportDialogBody target={target} {...props} />
    </DialogModal>
  );
}

/**
 * The hook runs ahead of the branches and outside the views, so the reason and comment outlast the
 * change from form to confirmation and back.
 */
function ReportDialogBody({ target, onClose, ...options }: ReportDialogProps<ReportTarget>) {
  const flow = useReportFlow(target, onClose, options);
  if (!flow.available) return <PrimaryOnly onClose={onClose} />;
  // Tested before the step, so an offer is shown whichever step the flow still holds.
  if (flow.offerUserId) return <BlockOffer userId={flow.offerUserId} flow={flow} />;
  if (flow.step === "confirm") return <Confirmation flow={flow} />;
  return <ReportForm kind={target.kind} flow={flow} onCancel={onClose} />;
}

function PrimaryOnly({ onClose }: { onClose(): void }) {
  return (
    <>
      <Paragraph>{t("report.primaryOnly")}</Paragraph>
      <SecondaryButton title={t("common.close")} onPress={onClose} />
    </>
  );
}

/**
 * The text of a line is also its key, so no two lines may be equal. While a request runs, the way
 * back is disabled.
 */
function Confirmation({ flow: { confirmLines, error, busy, submit, back } }: { flow: ReportFlow }) {
  return (
    <>
      <Title>{t("report.confirm.title")}</Title>
      {confirmLines.map((line) => (
        <Paragraph key={line}>{line}</Paragraph>
      ))}
      <Problem text={error} />
      <PrimaryButton title={t("report.confirm.send")} loading={busy} onPress={submit} />
      <SecondaryButton title={t("report.back")} variant="ghost" disabled={busy} onPress={back} />
    </>
  );
}

function BlockOffer({
  userId,
  flow: { error, busy, block, skipBlock },
}: {
  userId: string;
  flow: ReportFlow;
}) {
  const name = usePersonName(userId);
  return (
    <>
      <Title>{t("report.blockOffer.title", { name })}</Title>
      <Paragraph>{t("report.blockOffer.text")}</Paragraph>
      <Problem text={error} />
      <PrimaryButton title={t("report.blockOffer.confirm")} loading={busy} onPress={block} />
      <SecondaryButton
        title={t("report.blockOffer.skip")}
        variant="ghost"
        disabled={busy}
        onPress={skipBlock}
      />
    </>
  );
}

/**
 * `usePersonLookup` is a hook that returns a function, so it has to be called on each render, not
 * inside a callback.
 */
function usePersonName(userId: string): string {
  return resolveMemberName(usePersonLookup()(userId));
}

const styles = StyleSheet.create({ card: { maxHeight: "90%" } });
