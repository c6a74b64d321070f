import type { ChatMessage } from "../model/message";
import { derivedFrom, mayHold } from "./windowIds";

type Ordered = Pick<ChatMessage, "sentAt" | "dbId">;

export interface WindowHit {
  conversationId: string;
  list: ChatMessage[];
  idx: number;
}

/** The order of the database's pages: sent time, then row id, the unsaved after the saved. */
export function compareMessages(a: Ordered, b: Ordered): -1 | 0 | 1 {
  if (a.sentAt !== b.sentAt) return a.sentAt < b.sentAt ? -1 : 1;
  if (a.dbId === b.dbId) return 0;
  return (a.dbId ?? Infinity) < (b.dbId ?? Infinity) ? -1 : 1;
}

export function isAfter(a: Ordered, b: Ordered): boolean {
  return compareMessages(a, b) > 0;
}

export function insertByTime(window: readonly ChatMessage[], message: ChatMessage): ChatMessage[] {
  return derivedFrom(window, [message], window.toSpliced(placeOf(window, message), 0, message));
}

/** Returns the index at which to insert the message: after all messages that compare equal to it. */
function placeOf(window: readonly ChatMessage[], message: ChatMessage): number {
  return window.findLastIndex((held) => !isAfter(held, message)) + 1;
}

/** Does not look for duplicates; `mergeWindow` does. */
export function mergeByTime(window: ChatMessage[], fresh: readonly ChatMessage[]): ChatMessage[] {
  if (fresh.length === 0) return window;
  // Arrivals mostly belong at the very end, and what lies before the earliest of them need not be compared.
  const earliest = fresh.reduce((a, b) => (isAfter(a, b) ? b : a));
  const place = placeOf(window, earliest);
  const end = [...window.slice(place), ...fresh].sort(compareMessages);
  return derivedFrom(
    window,
    fresh,
    place === window.length ? window.concat(end) : window.slice(0, place).concat(end),
  );
}

/** Adds the messages that the window lacks. Those it knows are skipped, never replaced. */
export function mergeWindow(window: ChatMessage[], extra: readonly ChatMessage[]): ChatMessage[] {
  return mergeByTime(window, unknownTo(window, extra));
}

/** Returns the arrived messages that `held` does not contain, without duplicates. */
export function unknownTo(held: readonly ChatMessage[], arrived: readonly ChatMessage[]): ChatMessage[] {
  const mayClash = arrived.some(
    ({ msgId, serverId }) => mayHold(held, msgId) || mayHold(held, serverId ?? msgId),
  );
  const keys = addressKeys(mayClash ? held : []);
  const fresh: ChatMessage[] = [];
  for (const message of arrived) {
    if (isKnownIn(keys, message)) continue;
    fresh.push(message);
    for (const key of keysOf(message)) keys.add(key);
  }
  return fresh;
}

/** Tail messages older than the window are left out, because there may be a gap between them and the window. */
export function attachTail(window: ChatMessage[], tail: readonly ChatMessage[] | undefined): ChatMessage[] {
  if (!tail) return window;
  const [first] = window;
  return mergeWindow(window, first ? tail.filter((message) => !isAfter(first, message)) : tail);
}

// A placeholder changes its message id when it is decrypted, and an own message gets its server id
// only when it is sent, so either identity alone has to be enough.
function keysOf({ serverId, senderId, msgId }: ChatMessage): string[] {
  const address = `a:${senderId}:${msgId}`;
  return serverId ? [`s:${serverId}`, address] : [address];
}

export function addressKeys(list: readonly ChatMessage[]): Set<string> {
  return new Set(list.flatMap(keysOf));
}

export function isKnownIn(keys: ReadonlySet<string>, message: ChatMessage): boolean {
  return keysOf(message).some((key) => keys.has(key));
}

/** The newest message with this id, of any sender, that `accepts` lets through, in the first window that has one. */
export function findInWindows(
  windows: Record<string, ChatMessage[]>,
  msgId: string,
  accepts: (message: ChatMessage) => boolean = () => true,
): WindowHit | undefined {
  for (const [conversationId, list] of Object.entries(windows)) {
    if (!mayHold(list, msgId)) continue;
    const idx = list.findLastIndex((message) => message.msgId === msgId && accepts(message));
    if (idx >= 0) return { conversationId, list, idx };
  }
  return undefined;
}
