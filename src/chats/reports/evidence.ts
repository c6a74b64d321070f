import { addrKey, type ChatMessage } from "../../chatdata/model/message";
import { messageMediaKind } from "../../chatdata/previews/messagePreview";
import { attachmentKindOf, frankingBodyDigest } from "../../content/franking/canon";
import type { FrankingRecord } from "../../content/franking/record";
import { t } from "../../foundation/i18n/translate";
import {
  type EvidenceFranking,
  REPORT_MAX_MESSAGES,
  REPORT_TEXT_MAX,
  type ReportEvidenceItem,
} from "../../wire/reports";
import { isReportableMessage } from "../actions/messageRules";

export type ReportTarget =
  | { kind: "user"; userId: string }
  | { kind: "group"; conversationId: string }
  | { kind: "message"; conversationId: string; message: ChatMessage; thread: readonly ChatMessage[] };

/** The chosen messages and as many of those before the newest of them as fit, oldest first. */
export function buildReportEvidence(
  selected: readonly ChatMessage[],
  thread: readonly ChatMessage[],
  max = REPORT_MAX_MESSAGES,
): ReportEvidenceItem[] {
  const chosen = selected.filter(isReportableMessage).slice(0, max);
  if (chosen.length === 0) return [];
  const chosenKeys = new Set(chosen.map(addrKey));
  const latest = Math.max(...chosen.map(({ sentAt }) => sentAt));
  const context = thread
    .filter((message) => message.sentAt <= latest && !chosenKeys.has(addrKey(message)))
    .filter(isReportableMessage)
    .sort((a, b) => b.sentAt - a.sentAt)
    .slice(0, max - chosen.length);
  return [...chosen, ...context]
    .sort((a, b) => a.sentAt - b.sentAt)
    .map((message) => evidenceOf(message, chosenKeys.has(addrKey(message))));
}

function evidenceOf(message: ChatMessage, selected: boolean): ReportEvidenceItem {
  const { msgId, senderId, sentAt, body, franking } = message;
  return {
    msgId,
    senderId,
    sentAt: new Date(sentAt).toISOString(),
    text: body.slice(0, REPORT_TEXT_MAX) || null,
    mediaKind: mediaKindOf(message),
    selected,
    ...(franking && isAbout(body, franking) && { franking: frankingOf(franking) }),
  };
}

/** The server takes a text beside the proof of another for a forgery. */
function isAbout(body: string, { v, bodyDigest, edit }: FrankingRecord): boolean {
  // A record without a version commits to the whole text, so it proves nothing about a cut one.
  if (v === undefined) return body.length <= REPORT_TEXT_MAX;
  return frankingBodyDigest(body) === (edit?.bodyDigest ?? bodyDigest);
}

function mediaKindOf(message: ChatMessage): string | null {
  if (message.kind === "media") return messageMediaKind(message) ?? "file";
  return message.kind === "text" || message.kind === "system" ? null : message.kind;
}

function frankingOf({
  v,
  key,
  commitment,
  tag,
  bodyDigest,
  attachment,
  edit,
}: FrankingRecord): EvidenceFranking {
  return v === undefined
    ? { key, commitment, tag }
    : { v, key, commitment, tag, bodyDigest, attachment, edit };
}

/** The franking of a media message holds the key to its file. */
export function reportMediaFileCount(evidence: readonly ReportEvidenceItem[]): number {
  return evidence.filter(({ franking }) => attachmentKindOf(franking?.attachment) === "media").length;
}

/** Tells the user exactly what the moderator will see. */
export function reportConfirmLines(
  kind: ReportTarget["kind"],
  evidence: readonly ReportEvidenceItem[] = [],
): string[] {
  const warning = t("report.confirm.falseReports");
  if (kind !== "message") return [t(`report.confirm.${kind}`), warning];
  const files = reportMediaFileCount(evidence);
  return [
    t("report.confirm.messages", { n: evidence.length }),
    ...(files > 0 ? [t("report.confirm.mediaFiles", { n: files })] : []),
    warning,
  ];
}
