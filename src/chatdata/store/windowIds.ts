import type { ChatMessage } from "../model/message";

// A window grows to thousands, and every message that comes or goes asks whether it is there already. So each
// window has a set with the message ids and server ids of its messages, made when it is first asked. A window
// that is made from another shares that set, which therefore may name more than the window holds, never less.

const idsByWindow = new WeakMap<readonly ChatMessage[], Set<string>>();

/** False means that the window does not hold the id. True means only that it has to be searched. */
export function mayHold(window: readonly ChatMessage[], id: string): boolean {
  if (window.length === 0) return false;
  const ids = idsByWindow.get(window) ?? enter(window, window, new Set());
  return ids.has(id);
}

/** Returns `next`, which must hold no message but those of `window` and of `added`. */
export function derivedFrom(
  window: readonly ChatMessage[],
  added: readonly ChatMessage[],
  next: ChatMessage[],
): ChatMessage[] {
  const ids = idsByWindow.get(window);
  if (ids) enter(next, added, ids);
  return next;
}

function enter(window: readonly ChatMessage[], messages: readonly ChatMessage[], ids: Set<string>) {
  for (const { msgId, serverId = msgId } of messages) ids.add(msgId).add(serverId);
  idsByWindow.set(window, ids);
  return ids;
}
