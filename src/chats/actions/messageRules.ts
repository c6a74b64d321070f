/*
 * Decides which actions a message or a thread offers, from the message, the user's id and two
 * fixed tables. The callers get a plain yes or no, and nothing is sent or changed here. Deleted
 * messages and undecryptable placeholders are turned down before kind or status counts, except by
 * `canDeleteForMe`, which looks at the status alone.
 */
import { type ChatMessage, isUndecryptablePlaceholder, type MessageKind } from "../../chatdata/model/message";

/**
 * Typed over `MessageKind`, so that a new kind does not compile until it is decided here.
 */
const FORWARDABLE: Record<MessageKind, boolean> = {
  text: true,
  system: false,
  media: true,
  contact: true,
  sticker: true,
  location: true,
  live_location: false,
  group_call: false,
};

/** The actions that would send something to the other side. */
const WRITING_ACTIONS: ReadonlySet<string> = new Set([
  "reply",
  "quote",
  "react",
  "edit",
  "retry",
  "pinAll",
  "unpinAll",
  "deleteForAll",
]);

export function canCopyText(message: ChatMessage): boolean {
  if (message.deleted || isUndecryptablePlaceholder(message)) return false;
  // A media message counts by its caption: a body of spaces alone leaves nothing to copy.
  return (message.kind === "text" || message.kind === "media") && message.body.trim() !== "";
}

export function canDeleteForAll(message: ChatMessage, myUserId: string): boolean {
  // What the user wrote on another phone can be unreadable here, and then nobody knows it by the id that it has here.
  if (message.deleted || isUndecryptablePlaceholder(message)) return false;
  return message.senderId === myUserId && message.status === "sent";
}

export function canDeleteForMe({ status }: ChatMessage): boolean {
  // Queued messages pass; only one that is being sent right now must wait.
  return status !== "sending";
}

export function isForwardable(message: ChatMessage): boolean {
  if (message.deleted || isUndecryptablePlaceholder(message)) return false;
  if (message.status !== "sent" && message.status !== "received") return false;
  // Media whose `media` is absent has nothing to pass on, although its kind is forwardable.
  return FORWARDABLE[message.kind] && (message.kind !== "media" || message.media !== undefined);
}

export function isAllowedInThread(action: string, readOnly: boolean): boolean {
  // Names that the set does not list pass even in a read-only thread, so a new action that writes
  // must be added to the set.
  return !readOnly || !WRITING_ACTIONS.has(action);
}

export function isReportableMessage(message: ChatMessage): boolean {
  const { deleted, kind, status } = message;
  if (deleted || kind === "system" || isUndecryptablePlaceholder(message)) return false;
  return status !== "sending" && status !== "queued";
}

export function canReportMessage(message: ChatMessage, myUserId: string): boolean {
  return message.senderId !== myUserId && isReportableMessage(message);
}
