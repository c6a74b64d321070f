import type { SendMessageRequest, SendMessageResult } from "../../src/wire/hub";
import type { Device } from "../state/account";

// A phone whose line broke before the answer sends its message again, encrypted anew but under the same commitment.
// The message has gone out by then, so the phone only gets the answer that it has missed.

/** A phone has one message at a time on its way in each chat. */
const REMEMBERED_SENDS = 100;

function keyOf({ conversationId, frankingCommitment, service }: SendMessageRequest): string | undefined {
  return frankingCommitment && !service ? `${conversationId} ${frankingCommitment}` : undefined;
}

export function answerToRepeat(device: Device, request: SendMessageRequest): SendMessageResult | undefined {
  const answer = device.latestSends?.get(keyOf(request) ?? "");
  if (!answer) return undefined;
  const [messageId = "", createdAt = ""] = answer.split(" ");
  return { messageId, createdAt };
}

export function rememberSend(device: Device, request: SendMessageRequest, answer: SendMessageResult): void {
  const key = keyOf(request);
  if (!key) return;
  device.latestSends ??= new Map();
  // A text costs one row of the state's file, and a record would cost two.
  device.latestSends.set(key, `${answer.messageId} ${answer.createdAt}`);
  const [oldest = key] = device.latestSends.keys();
  if (device.latestSends.size > REMEMBERED_SENDS) device.latestSends.delete(oldest);
}
