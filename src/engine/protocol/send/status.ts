import type { OwnMessageStatus } from "../../../chatdata/model/message";
import { parseIsoTime } from "../../../chatdata/model/serverTimes";
import { quietly } from "../../../foundation/async/quietly";
import type { SendMessageResult } from "../../../wire/hub";
import type { Period } from "../period";

/** A status that could not be written never changes the outcome of a send. */
export async function markStatus(
  { writer, outbox }: Period,
  msgId: string,
  status: Exclude<OwnMessageStatus, "sent">,
): Promise<void> {
  await quietly(writer.setStatus({ msgId, status }));
  if (status === "queued") outbox.mayHaveQueued = true;
}

export function markSent({ writer }: Period, msgId: string, answer: SendMessageResult): Promise<void> {
  const sentAt = parseIsoTime(answer.createdAt);
  return quietly(writer.setStatus({ msgId, status: "sent", serverId: answer.messageId, sentAt }));
}
