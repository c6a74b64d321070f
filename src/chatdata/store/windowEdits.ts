import { withEntry } from "../../foundation/records";
import { type ChatMessage, isSameMessage, type MessageRef } from "../model/message";
import type { Windows } from "./chatState";
import { findInWindows, insertByTime } from "./messageOrder";
import { derivedFrom, mayHold } from "./windowIds";

// Each of these hands back the very object it was given when it finds nothing to change.

/** Answers with the changed copy, or with undefined to leave the message alone. */
export type Revision = (message: ChatMessage) => ChatMessage | undefined;

export function editWindow(
  windows: Windows,
  conversationId: string,
  edit: (window: ChatMessage[]) => ChatMessage[],
): Windows {
  const window = windows[conversationId];
  return window ? withEntry(windows, conversationId, edit(window)) : windows;
}

export function reviseWindow(windows: Windows, conversationId: string, revise: Revision): Windows {
  return editWindow(windows, conversationId, (window) => {
    const revised = window.map((message) => revise(message) ?? message);
    return revised.some((message, index) => message !== window[index]) ? revised : window;
  });
}

export function reviseAllWindows(windows: Windows, revise: Revision): Windows {
  return Object.keys(windows).reduce((all, id) => reviseWindow(all, id, revise), windows);
}

export function reviseMessage(
  windows: Windows,
  conversationId: string,
  target: MessageRef,
  revise: Revision,
): Windows {
  return reviseWindow(windows, conversationId, (message) =>
    isSameMessage(message, target) ? revise(message) : undefined,
  );
}

/**
 * Finds one of the user's own messages by its id alone, passing over a peer's that reuses the id.
 * A message whose time changes moves to its new place.
 */
export function reviseOwnMessage(windows: Windows, msgId: string, revise: Revision): Windows {
  const hit = findInWindows(windows, msgId, (message) => message.status !== "received");
  const held = hit?.list[hit.idx];
  const revised = held && revise(held);
  if (!hit || !revised) return windows;
  const { conversationId, list, idx } = hit;
  const window =
    revised.sentAt === held.sentAt
      ? derivedFrom(list, [revised], list.with(idx, revised))
      : insertByTime(derivedFrom(list, [], list.toSpliced(idx, 1)), revised);
  return withEntry(windows, conversationId, window);
}

/** When one part of a series has been sent, the unsent parts move to its new time, as they do in the database. */
export function carrySeriesAlong(windows: Windows, sent: ChatMessage): Windows {
  const isOvertaken = ({ groupId, status, sentAt, dbId = Infinity }: ChatMessage) =>
    groupId === sent.groupId &&
    status !== "sent" &&
    status !== "received" &&
    sentAt < sent.sentAt &&
    dbId > (sent.dbId ?? Infinity);
  const overtaken = sent.groupId ? (windows[sent.conversationId]?.filter(isOvertaken) ?? []) : [];
  return overtaken.reduce(
    (carried, { msgId }) => reviseOwnMessage(carried, msgId, (part) => ({ ...part, sentAt: sent.sentAt })),
    windows,
  );
}

export function removeMessage(windows: Windows, conversationId: string, target: MessageRef): Windows {
  return editWindow(windows, conversationId, (window) => {
    const index = window.findIndex((message) => isSameMessage(message, target));
    return index < 0 ? window : window.toSpliced(index, 1);
  });
}

/** Replaces the window's copy of the message, or inserts it; a conversation without a window gets one. */
export function putMessage(windows: Windows, message: ChatMessage): Windows {
  const window = windows[message.conversationId] ?? [];
  const index = mayHold(window, message.msgId)
    ? window.findIndex((held) => isSameMessage(held, message))
    : -1;
  const held = window[index];
  return withEntry(
    windows,
    message.conversationId,
    held
      ? window.with(index, { ...message, dbId: message.dbId ?? held.dbId })
      : insertByTime(window, message),
  );
}
