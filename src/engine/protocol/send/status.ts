import type { ChatMessage, OwnMessageStatus } from "../../../chatdata/model/message";
import { parseIsoTime } from "../../../chatdata/model/serverTimes";
import type { StatusChange } from "../../../chatdata/writer/inputs";
import type { SendMessageResult } from "../../../wire/hub";
import type { Period } from "../period";

/** The row's latest status, which the storage may not have taken yet. */
export function statusOf({ outbox }: Period, { msgId, status }: ChatMessage): ChatMessage["status"] {
  return outbox.unwritten.get(msgId)?.status ?? status;
}

export function markStatus(
  period: Period,
  msgId: string,
  status: Exclude<OwnMessageStatus, "sent">,
): Promise<void> {
  return setStatus(period, { msgId, status });
}

export function markSent(period: Period, msgId: string, answer: SendMessageResult): Promise<void> {
  const sentAt = parseIsoTime(answer.createdAt);
  return setStatus(period, { msgId, status: "sent", serverId: answer.messageId, sentAt });
}

/**
 * A status that could not be written never changes the outcome of a send. It is written as soon as the storage takes
 * it, unless a newer one has come.
 */
function setStatus(period: Period, change: StatusChange): Promise<void> {
  period.outbox.unwritten.set(change.msgId, change);
  return write(period, change.msgId);
}

async function write(period: Period, msgId: string): Promise<void> {
  const { writer, retries, outbox } = period;
  const change = outbox.unwritten.get(msgId);
  if (!change) return;
  try {
    await writer.setStatus(change);
  } catch {
    // The writer has logged it.
    if (!period.isOver()) retries.later(`status ${msgId}`, () => void write(period, msgId));
    return;
  }
  if (change.status === "queued") outbox.mayHaveQueued = true;
  if (outbox.unwritten.get(msgId) === change) outbox.unwritten.delete(msgId);
  retries.forget(`status ${msgId}`);
}
