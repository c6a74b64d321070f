/*
 * Holds the rules for pinned messages: updating a list, deciding which pins a user may remove, and
 * preparing the bar's items, index and texts. The list has separate entries per message and scope,
 * and pinnedBarItems folds them into one item per message. Lists passed in are left unchanged.
 */
import { isGroupAdmin } from "../../chatdata/conversations/groupRules";
import type { PinnedMessage } from "../../chatdata/conversations/pinnedMessage";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { addrKey } from "../../chatdata/model/message";
import type { PinChange } from "../../engine/updates/ports";
import { t } from "../../foundation/i18n/translate";
import { now as currentTime } from "../../platform/clock";
import type { MessageTarget, PinScope } from "../../wire/chat";

/** One message with all its live pins; `pinnedAt` is the latest of their times. */
export interface PinnedBarItem extends MessageTarget {
  scopes: PinScope[];
  pinnedAt: number;
}

export const pinKey = addrKey;

/**
 * Matches on sender, message and scope together, so a pin for all leaves the same message's self
 * pin alone. The old entry goes even when a new one comes, so applying a change twice adds no
 * duplicate. A null pin means an unpin.
 */
export function applyPinChange(list: readonly PinnedMessage[], change: PinChange): PinnedMessage[] {
  const others = list.filter(
    (pin) => pin.senderId !== change.senderId || pin.msgId !== change.msgId || pin.scope !== change.scope,
  );
  return change.pin ? [change.pin, ...others] : others;
}

export function canPinForAll(
  conversation: Pick<ConversationMeta, "type" | "members"> | null | undefined,
  myUserId: string | null | undefined,
): boolean {
  if (!conversation) return false;
  // Admin rights count only in groups; in another type of chat everybody passes.
  return conversation.type !== "group" || isGroupAdmin(conversation, myUserId);
}

/**
 * Without the right, ["all", "self"] becomes ["self"].
 */
export function removableScopes(scopes: readonly PinScope[], canPinAll: boolean): PinScope[] {
  return scopes.filter((scope) => scope === "self" || canPinAll);
}

/** Newest first. A lapsed pin is only hidden: taking it out is the server's business. */
export function pinnedBarItems(
  pins: readonly PinnedMessage[],
  isShown: (key: string) => boolean,
  now = currentTime(),
): PinnedBarItem[] {
  const items = new Map<string, PinnedBarItem>();
  for (const pin of pins) {
    const { senderId, msgId, scope, pinnedAt, expiresAt = Number.POSITIVE_INFINITY } = pin;
    // Expiry is exclusive: at 100, a pin that expires at 100 is out and one at 101 stays. A pin
    // without an expiry never lapses.
    if (expiresAt <= now || !isShown(pinKey(pin))) continue;
    // The first live pin creates the item and later ones extend it: times 1 and 7 for one message
    // give 7 with both scopes.
    const item = items.get(pinKey(pin)) ?? { senderId, msgId, scopes: [], pinnedAt };
    if (!item.scopes.includes(scope)) item.scopes.push(scope);
    item.pinnedAt = Math.max(item.pinnedAt, pinnedAt);
    items.set(pinKey(pin), item);
  }
  return [...items.values()].sort((a, b) => b.pinnedAt - a.pinnedAt);
}

/**
 * Wraps round: with 3 pins, 0 leads to 1 and 2 back to 0. The guard avoids a remainder by 0, which
 * would be NaN.
 */
export function nextPinIndex(index: number, count: number): number {
  return count > 0 ? (index + 1) % count : 0;
}

/**
 * The index counts from 0 and the text from 1; a single pin needs no position.
 */
export function pinnedBarPosition(index: number, total: number): string | null {
  return total > 1 ? t("chats.pinned.position", { index: index + 1, total }) : null;
}

export function pinnedBarTitle(scopes: readonly PinScope[]): string {
  return t(scopes.includes("all") ? "chats.pinned.title" : "chats.pinned.titleSelf");
}
