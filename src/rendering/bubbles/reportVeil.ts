/*
 * Decides whether a reported message is veiled and in which look, and records which veils were
 * lifted.
 */
import { addrKey, type ChatMessage } from "../../chatdata/model/message";
import { messageMediaKind } from "../../chatdata/previews/messagePreview";
import { t } from "../../foundation/i18n/translate";

export const reportVeilKey = addrKey;

/** The keys of reported messages that the user has asked to see again. */
export type RevealedVeils = ReadonlySet<string>;

/**
 * A deleted message gets no veil: bubbleKindOf tests veiled first, so the veil would cover the
 * tombstone.
 */
export function reportVeilActive(message: ChatMessage, revealed: RevealedVeils): boolean {
  return message.reportedAt !== undefined && !message.deleted && !revealed.has(reportVeilKey(message));
}

export function reportVeilActiveAny(messages: readonly ChatMessage[], revealed: RevealedVeils): boolean {
  return messages.some((message) => reportVeilActive(message, revealed));
}

/**
 * Returns a new set and leaves the old one as it was, so a state holder sees a change; keys
 * already present do no harm.
 */
export function revealReportVeil(revealed: RevealedVeils, messages: readonly ChatMessage[]): RevealedVeils {
  return new Set([...revealed, ...messages.map(reportVeilKey)]);
}

export function reportVeilLabels(): { text: string; show: string } {
  return { text: t("report.veil.text"), show: t("report.veil.show") };
}

export function reportVeilLook(message: ChatMessage): "blurredMedia" | "plaque" {
  const kind = message.kind === "media" && messageMediaKind(message);
  return kind === "photo" || kind === "video" || kind === "videoNote" ? "blurredMedia" : "plaque";
}
