/*
 * Decides which entries a message's menu offers. One function works out a yes or no per entry from
 * the message and a few facts about the user and thread, and the exported one keeps those that are
 * offered and also allowed in a read-only thread. Both are pure, so the caller has to supply
 * current facts.
 */
import { type ChatMessage, isUndecryptablePlaceholder } from "../../chatdata/model/message";
import { canReact } from "../../chatdata/reactions/reactionRules";
import {
  canCopyText,
  canDeleteForAll,
  canDeleteForMe,
  canReportMessage,
  isAllowedInThread,
  isForwardable,
} from "../../chats/actions/messageRules";
import { canShowReadParticipants } from "../readers/readStates";

export interface MenuFacts {
  myUserId: string;
  inGroup: boolean;
  readOnly: boolean;
  /** "fixed" means that the message is pinned for everyone and this user may not unpin it. */
  pin: "none" | "removable" | "fixed";
}

/**
 * Derived from the object that `offersFor` returns, so a new key there becomes a valid entry here
 * without a second list.
 */
export type MessageMenuEntry = keyof ReturnType<typeof offersFor>;

/** In the order of the menu. */
export function messageMenuEntries(message: ChatMessage, facts: MenuFacts): MessageMenuEntry[] {
  const offers = offersFor(message, facts);
  // Object keys come in the order in which they are written, so the order of the literal in
  // `offersFor` is the order of the menu.
  const entries = Object.keys(offers) as MessageMenuEntry[];
  return entries.filter((entry) => offers[entry] && isAllowedInThread(entry, facts.readOnly));
}

function offersFor(message: ChatMessage, { myUserId, inGroup, pin }: MenuFacts) {
  const { kind, status, deleted } = message;
  const own = message.senderId === myUserId;
  // "sending" is left out on purpose of the conditions that use this: a text being sent can be
  // neither edited nor cancelled, while media being sent get their own clause in `cancelSend`.
  const stuck = status === "queued" || status === "failed";
  const unreadable = isUndecryptablePlaceholder(message);
  return {
    reply: !deleted && status !== "sending",
    whoRead: canShowReadParticipants(message, inGroup, own),
    pin: canReact(message) && pin === "none",
    unpin: canReact(message) && pin === "removable",
    copy: canCopyText(message),
    copyCoords: !deleted && kind === "location" && message.location !== undefined,
    forward: isForwardable(message),
    edit:
      own &&
      !deleted &&
      !unreadable &&
      kind === "text" &&
      (status === "sent" || stuck) &&
      !message.forwardedFrom,
    deleteForAll: canDeleteForAll(message, myUserId),
    retry: own && !deleted && status === "failed",
    cancelSend: own && (stuck || (kind === "media" && status === "sending")),
    requestAgain: unreadable,
    deleteForMe: canDeleteForMe(message),
    report: canReportMessage(message, myUserId),
  };
}
