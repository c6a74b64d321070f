import type { SendMessageRequest, SendMessageResult } from "../../src/wire/hub";
import { accountOf } from "../accounts/accounts";
import type { Backend } from "../backend";
import { conversationsOf, peerIdOf } from "../chats/conversations";
import type { Account, Device } from "../state/account";

// A phone whose line broke before the answer sends its message again, encrypted anew but under the same commitment.
// The message has gone out by then, so the phone only gets the answer that it has missed.

/** A phone has one message at a time on its way in each chat. */
const REMEMBERED_SENDS = 100;

function keyOf({ conversationId, frankingCommitment, service }: SendMessageRequest): string | undefined {
  return frankingCommitment && !service ? `${conversationId} ${frankingCommitment}` : undefined;
}

export function answerToRepeat(device: Device, request: SendMessageRequest): SendMessageResult | undefined {
  const answer = device.latestSends?.get(keyOf(request) ?? "");
  return answer ? parseAnswer(answer) : undefined;
}

function parseAnswer(answer: string): SendMessageResult {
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

/**
 * A new phone gets nothing that the old one has left unread, but for what it has a copy of. When a friend sends the rest
 * again, that has to go out like new.
 */
export function forgetUndelivered(backend: Backend, account: Account, newPhone: Device): void {
  for (const conversation of conversationsOf(backend, account)) {
    // A group has no peer.
    const author = conversation.members.get(peerIdOf(conversation, account.id) ?? "");
    if (!author) continue;
    const { deliveredUpTo = "" } = author.outbox;
    for (const { latestSends } of accountOf(backend, author.userId).devices.values()) {
      for (const [key, answer] of latestSends ?? []) {
        const { messageId, createdAt } = parseAnswer(answer);
        const isLost = createdAt > deliveredUpTo && !newPhone.queue.has(messageId);
        if (isLost && key.startsWith(conversation.id)) latestSends?.delete(key);
      }
    }
  }
}
