import { isReference, isString, optional, withoutAbsent } from "../../content/envelope/members";
import { isRecord } from "../../foundation/json";
import type { PinScope } from "../../wire/chat";
import { parseIsoTime } from "../model/serverTimes";

export interface PinnedMessage {
  senderId: string;
  msgId: string;
  scope: PinScope;
  /** Empty when it is not known who pinned it. */
  pinnedById: string;
  pinnedAt: number;
  expiresAt?: number;
}

/** Reads a row of the server's list of pins, or the update about one. */
export function parsePinnedMessage(raw: unknown): PinnedMessage | null {
  if (!isRecord(raw)) return null;
  const { senderId, msgId, scope } = raw;
  const pinnedAt = parseIsoTime(optional(raw.pinnedAt, isString));
  if (!isReference(senderId) || !isReference(msgId) || pinnedAt === undefined) return null;
  if (scope !== "self" && scope !== "all") return null;
  return withoutAbsent({
    senderId,
    msgId,
    scope,
    pinnedById: optional(raw.pinnedById, isString) ?? "",
    pinnedAt,
    expiresAt: parseIsoTime(optional(raw.expiresAt, isString)),
  });
}
