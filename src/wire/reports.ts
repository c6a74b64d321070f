import type { Post } from "./method";
import type { IsoTime } from "./records";

/** The chosen messages and their context together. */
export const REPORT_MAX_MESSAGES = 20;
/** These two are in UTF-16 units. */
export const REPORT_TEXT_MAX = 4096;
export const REPORT_COMMENT_MAX = 1000;

/** In the order in which the dialog lists them. */
export const REPORT_REASONS = ["spam", "fraud", "abuse", "illegal", "copyright", "other"] as const;
export type ReportReason = (typeof REPORT_REASONS)[number];

export interface FrankingProof {
  key: string;
  commitment: string;
  tag: string;
}

/** Without a version it holds only the proof itself, which the server cannot check. */
export interface EvidenceFranking extends FrankingProof {
  v?: number;
  bodyDigest?: string;
  attachment?: string;
  edit?: FrankingProof & { bodyDigest: string };
}

export interface ReportEvidenceItem {
  msgId: string;
  senderId: string;
  sentAt: IsoTime;
  text: string | null;
  mediaKind: string | null;
  /** False for a message that only gives the context. */
  selected: boolean;
  franking?: EvidenceFranking;
}

export type ReportedPeer =
  | { type: "inputReportUser"; userId: string }
  | { type: "inputReportGroup"; conversationId: string }
  | { type: "inputReportMessages"; conversationId: string; messages: ReportEvidenceItem[] };

export interface ReportPeerRequest {
  randomId: string;
  peer: ReportedPeer;
  reason: ReportReason;
  comment: string | null;
}

export interface ReportMethods {
  "account.reportPeer": Post<ReportPeerRequest, { reportId: string }>;
}
