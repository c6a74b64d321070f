import { addrKey, type ChatMessage } from "../../chatdata/model/message";

/** The `addrKey`s of reported messages that the user has asked to see again. */
export type RevealedVeils = ReadonlySet<string>;

export function reportVeilActive(message: ChatMessage, revealed: RevealedVeils): boolean {
  return message.reportedAt !== undefined && !message.deleted && !revealed.has(addrKey(message));
}

export function reportVeilActiveAny(messages: readonly ChatMessage[], revealed: RevealedVeils): boolean {
  return messages.some((message) => reportVeilActive(message, revealed));
}

export function revealReportVeil(revealed: RevealedVeils, messages: readonly ChatMessage[]): RevealedVeils {
  return new Set([...revealed, ...messages.map(addrKey)]);
}
