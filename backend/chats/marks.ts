import type { TransportEnvelope } from "../../src/wire/hub";
import type { IsoTime } from "../../src/wire/records";
import { accountOf } from "../accounts/accounts";
import type { Backend, Caller } from "../backend";
import { hasTryLeft } from "../core/flood";
import type { Conversation, Marks, Member } from "../state/conversation";
import { appendUpdate } from "../updates/log";
import { isReadOnly, type Membership, presentStamp } from "./conversations";

/** Marks only grow. Tells whether this one did. */
function advance(marks: Marks, kind: keyof Marks, time: IsoTime): boolean {
  if (time <= (marks[kind] ?? "")) return false;
  marks[kind] = time;
  return true;
}

function advanceOutbox(
  backend: Backend,
  { id }: Conversation,
  author: Member,
  kind: keyof Marks,
  time: IsoTime,
) {
  if (!advance(author.outbox, kind, time)) return;
  const account = accountOf(backend, author.userId);
  appendUpdate(backend, account, { type: "updateChatOutbox", conversationId: id, [kind]: time });
}

export function markDelivered({ backend, account }: Caller, acknowledged: TransportEnvelope[]): void {
  const messages = acknowledged.filter(
    ({ senderId, service, envelopeKind }) =>
      senderId !== account.id && !service && envelopeKind !== "olm_room_key",
  );
  // The newest message goes first, so the older ones move no mark and an author gets one update for the whole
  // batch.
  messages.sort((a, b) => (a.createdAt < b.createdAt ? 1 : -1));
  for (const { conversationId, senderId, createdAt } of messages) {
    const conversation = backend.state.conversations.get(conversationId);
    const recipient = conversation?.members.get(account.id);
    const author = conversation?.members.get(senderId);
    if (recipient) advance(recipient.inbox, "deliveredUpTo", createdAt);
    if (conversation && author) advanceOutbox(backend, conversation, author, "deliveredUpTo", createdAt);
  }
}

export function markRead(backend: Backend, { conversation, member }: Membership, maxDate: IsoTime): void {
  // A mark in the future would cover messages that are not written yet.
  const present = presentStamp(backend, conversation);
  const readUpTo = Date.parse(maxDate) < Date.parse(present) ? maxDate : present;
  if (!advance(member.inbox, "readUpTo", readUpTo)) return;
  // A mark can be moved by a millisecond at a time, so it would fill the log of somebody who has ended the contact.
  if (isReadOnly(conversation, accountOf(backend, member.userId))) return;

  for (const author of conversation.members.values()) {
    const { lastWroteAt = "", outbox, userId } = author;
    if (author === member || lastWroteAt <= (outbox.readUpTo ?? "")) continue;
    // Between two messages there are as many marks as milliseconds, and each would be an entry in the author's log.
    const isLast = readUpTo >= lastWroteAt;
    if (isLast || hasTryLeft(backend, "news", `${member.userId}:${userId}`))
      advanceOutbox(backend, conversation, author, "readUpTo", readUpTo);
  }
}
