/*
 * Describes a report as it is kept, with a verdict beside each message handed in as evidence.
 */
import type { IsoTime } from "../../src/wire/records";
import type { ReportEvidenceItem, ReportedPeer, ReportReason } from "../../src/wire/reports";

/** "unchecked" evidence came without what it takes to tell. */
export type Verdict = "genuine" | "forged" | "unchecked";

export type JudgedMessage = ReportEvidenceItem & { verdict: Verdict };

export interface Report {
  id: string;
  reporterId: string;
  filedAt: IsoTime;
  reason: ReportReason;
  comment: string | null;
  /**
   * The wire's message variant is swapped for one whose messages carry verdicts; `type` still
   * tells it apart.
   */
  peer:
    | Exclude<ReportedPeer, { type: "inputReportMessages" }>
    | { type: "inputReportMessages"; conversationId: string; messages: JudgedMessage[] };
}
