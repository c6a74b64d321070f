import { type ChatMessage, isUndecryptablePlaceholder } from "../../chatdata/model/message";

const FORWARDABLE_KINDS: ReadonlySet<ChatMessage["kind"]> = new Set([
  "text",
  "contact",
  "sticker",
  "location",
]);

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
  return (message.kind === "text" || message.kind === "media") && message.body.trim() !== "";
}

export function canDeleteForAll({ senderId, deleted, status }: ChatMessage, myUserId: string): boolean {
  return senderId === myUserId && !deleted && status === "sent";
}

export function canDeleteForMe({ status }: ChatMessage): boolean {
  return status !== "sending";
}

export function isForwardable(message: ChatMessage): boolean {
  if (message.deleted || isUndecryptablePlaceholder(message)) return false;
  if (message.status !== "sent" && message.status !== "received") return false;
  return message.kind === "media" ? message.media !== undefined : FORWARDABLE_KINDS.has(message.kind);
}

export function isAllowedInThread(action: string, readOnly: boolean): boolean {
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
