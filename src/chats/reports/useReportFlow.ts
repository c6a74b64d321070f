/*
 * Holds the state of one report dialog and decides what may happen next. A reason opens the way to
 * the confirmation, and only from there does `submit` send; its result either closes the dialog or
 * leaves it open with an offer to block. Both requests go through `run`, which admits no second
 * one while it is busy and turns a failure into the error shown. The evidence built here serves
 * only the lines to confirm, as the actions receive the message and its thread.
 */
import { useEffect, useRef, useState } from "react";
import { extractApiError } from "../../foundation/errors/apiError";
import { t } from "../../foundation/i18n/translate";
import { toast } from "../../uikit/modals/toast";
import { REPORT_COMMENT_MAX, type ReportReason } from "../../wire/reports";
import { buildReportEvidence, type ReportTarget, reportConfirmLines } from "./evidence";
import {
  NothingToReportError,
  type ReportActions,
  ReportNotPrimaryError,
  reportActions,
} from "./reportActions";

export interface ReportFlowOptions {
  actions?: ReportActions;
  notify?(text: string): void;
}

export type ReportFlow = ReturnType<typeof useReportFlow>;

type Step = "form" | "confirm";

/**
 * The two refusals have texts of their own; any other failure goes through `extractApiError`, with
 * a general text to fall back on.
 */
export function reportErrorText(error: unknown): string {
  if (error instanceof NothingToReportError) return t("report.nothing");
  if (error instanceof ReportNotPrimaryError) return t("report.primaryOnly");
  return extractApiError(error, t("report.failed"));
}

/** The flow leads from the form over the confirmation to the offer to block. */
export function useReportFlow(
  target: ReportTarget,
  onClose: () => void,
  { actions = reportActions, notify = toast }: ReportFlowOptions = {},
) {
  const [reason, setReason] = useState<ReportReason | null>(null);
  const [comment, setComment] = useState("");
  const [step, setStep] = useState<Step>("form");
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [offerUserId, setOfferUserId] = useState<string | null>(null);
  const close = useCloseIfOpen(onClose);
  const evidence = target.kind === "message" ? buildReportEvidence([target.message], target.thread) : [];

  function goTo(nextStep: Step) {
    // An error of the former attempt would otherwise still stand over the new step.
    setError(null);
    setStep(nextStep);
  }

  async function run(work: () => Promise<void>, describe: (failure: unknown) => string) {
    if (busy) return;
    setBusy(true);
    setError(null);
    // Catching here lets the next line run after a failure too; otherwise the flow would stay busy
    // and refuse every retry.
    await work().catch((failure) => setError(describe(failure)));
    setBusy(false);
  }

  async function submit() {
    if (!reason || step !== "confirm") return;
    await run(async () => {
      // A comment of nothing but white space is left out; any other is handed on as typed, outer
      // spaces included.
      const { offerBlock } = await report(actions, target, reason, comment.trim() ? comment : undefined);
      // Does not depend on the dialog being open, so the user learns of the success even after
      // closing it.
      notify(t("report.sent"));
      if (offerBlock) setOfferUserId(offerBlock);
      else close();
    }, reportErrorText);
  }

  async function block() {
    if (!offerUserId) return;
    await run(
      async () => {
        // When this rejects, `offerUserId` stays set and the block can be tried again.
        await actions.blockAfterReport(offerUserId);
        notify(t("report.blocked"));
        close();
      },
      (failure) => extractApiError(failure, t("common.error")),
    );
  }

  return {
    available: actions.available(),
    step,
    next: () => reason && goTo("confirm"),
    back: () => goTo("form"),
    confirmLines: reportConfirmLines(target.kind, evidence),
    reason,
    setReason,
    comment,
    // Cuts pasted text as well, counted in UTF-16 units.
    setCommentText: (text: string) => setComment(text.slice(0, REPORT_COMMENT_MAX)),
    busy,
    error,
    offerUserId,
    submit,
    block,
    skipBlock: onClose,
  };
}

function report(actions: ReportActions, target: ReportTarget, reason: ReportReason, comment?: string) {
  if (target.kind === "user") return actions.reportUser(target.userId, reason, comment);
  if (target.kind === "group") return actions.reportGroup(target.conversationId, reason, comment);
  const { conversationId, message, thread } = target;
  return actions.reportMessages({ conversationId, selected: [message], thread }, reason, comment);
}

/** A request may outlive its dialog, and must not close another one that has been opened since. */
function useCloseIfOpen(onClose: () => void): () => void {
  const isOpen = useRef(false);
  useEffect(() => {
    // Set in the effect and not only as the initial value, because React's strict mode runs the
    // cleanup and then the effect again on mount.
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  return () => isOpen.current && onClose();
}
