import type { ThreadItem } from "../../chatdata/thread/threadItems";
import { isMessageItem, itemMessages } from "../../chatdata/thread/threadLookup";

export interface ReadGate {
  focused: boolean;
  /** The app is in front, and no call lies over its screens. */
  appActive: boolean;
  /** A full-screen layer of the thread lies over the list. */
  covered: boolean;
  /** Rows that fly past on the way to a message are not read. */
  jumping: boolean;
}

export function readGateOpen({ focused, appActive, covered, jumping }: ReadGate): boolean {
  return focused && appActive && !covered && !jumping;
}

/** The time up to which the user has seen other people's messages. It never goes back. */
export function readBoundaryOf(visibleItems: readonly ThreadItem[], previous: number): number {
  const visible = visibleItems.filter(isMessageItem);
  // What others wrote into an album stands below it, and may be out of sight.
  const unseenSince = visible[0]?.nextSentAt ?? Infinity;
  return visible
    .flatMap(itemMessages)
    .filter(({ status, kind, sentAt }) => status === "received" && kind !== "system" && sentAt <= unseenSince)
    .reduce((boundary, { sentAt }) => Math.max(boundary, sentAt), previous);
}
