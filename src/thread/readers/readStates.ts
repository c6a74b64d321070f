import type { ChatMessage } from "../../chatdata/model/message";
import { parseIsoTime } from "../../chatdata/model/serverTimes";
import type { ReadParticipant } from "../../wire/chat";

export type ReadState = "read" | "delivered" | "pending";

export function canShowReadParticipants(message: ChatMessage, inGroup: boolean, isOwn: boolean): boolean {
  return inGroup && isOwn && message.status === "sent" && !message.deleted;
}

/** Null for a member who joined after the message was sent, and so will never get it. */
export function readStateOf(participant: ReadParticipant, sentAt: number): ReadState | null {
  const timeOf = (text?: string) => parseIsoTime(text) ?? Number.NEGATIVE_INFINITY;
  if (timeOf(participant.joinedAt) > sentAt) return null;
  if (timeOf(participant.readUpTo) >= sentAt) return "read";
  return timeOf(participant.deliveredUpTo) >= sentAt ? "delivered" : "pending";
}

/** User ids, in the server's order. */
export function groupReadParticipants(
  participants: readonly ReadParticipant[],
  sentAt: number,
): Record<ReadState, string[]> {
  const idsOf = (state: ReadState) =>
    participants.filter((member) => readStateOf(member, sentAt) === state).map(({ userId }) => userId);
  return { read: idsOf("read"), delivered: idsOf("delivered"), pending: idsOf("pending") };
}
