import type { InputOf } from "../../src/wire/api";
import type { WirePin } from "../../src/wire/chat";
import { MAX_PINS_OF_MEMBER } from "../../src/wire/constants";
import type { IsoTime } from "../../src/wire/records";
import type { Caller } from "../backend";
import { countNews } from "../core/flood";
import { refuse } from "../core/refusal";
import { iso } from "../core/time";
import { appendUpdate } from "../updates/log";
import { isReadOnly, type Membership, membershipOf, tellMembers } from "./conversations";
import { requireAdmin, requireOpen } from "./groups";

export const pinsSeenBy = ({ conversation, member }: Membership): WirePin[] =>
  conversation.pins.filter(({ scope, pinnedById }) => scope === "all" || pinnedById === member.userId);

/** Gives the time since which the message is pinned in that scope, if it is now. */
export function setPinned(caller: Caller, input: InputOf<"chat.updatePinnedMessage">): IsoTime | undefined {
  const { backend, account } = caller;
  const { conversationId, target, scope, pinned } = input;
  const membership = membershipOf(caller, conversationId);
  const { conversation, member } = membership;
  if (scope === "all" && conversation.type === "group") {
    requireOpen(conversation);
    requireAdmin(member);
  }
  // A pin for both would be a way to reach somebody who has ended the contact.
  if (scope === "all" && isReadOnly(conversation, account)) refuse("CONTACT_NOT_FOUND");

  const existing = pinsSeenBy(membership).find(
    (pin) => pin.scope === scope && pin.senderId === target.senderId && pin.msgId === target.msgId,
  );
  if (pinned === (existing !== undefined)) return existing?.pinnedAt;

  // The messages are unknown here, and pins of made-up ones show nowhere, but each fills every member's phone.
  const isOwnForAll = (pin: WirePin) => pin.scope === "all" && pin.pinnedById === account.id;
  const isFull = conversation.pins.filter(isOwnForAll).length >= MAX_PINS_OF_MEMBER;
  if (pinned && scope === "all" && isFull) refuse("INPUT_INVALID");
  if (scope === "all") countNews(caller);

  const pin = { ...target, scope, pinnedById: account.id };
  const pinnedAt = pinned ? iso(backend.now()) : undefined;
  conversation.pins = pinnedAt
    ? [{ ...pin, pinnedAt }, ...conversation.pins]
    : conversation.pins.filter((other) => other !== existing);

  const update = { type: "updateMessagePinned", conversationId, ...pin, pinnedAt } as const;
  if (scope === "all") tellMembers(backend, conversation, update);
  else appendUpdate(backend, account, update);
  return pinnedAt;
}
