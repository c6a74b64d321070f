/*
 * Works out what an item of the server's conversation list changes in the stored conversation. An
 * unknown conversation is built from the item as a whole; for a known one, the columns and the
 * settings are gathered under separate rules and go through `storeColumnsPatch` together, and the
 * time of the last message is added at the end. In the gathered columns undefined leaves the
 * stored value alone, while null clears it.
 */
import { optionalName, withoutAbsent } from "../../content/envelope/members";
import { isRecord } from "../../foundation/json";
import type { ConversationMeta, ConversationPatch, StorePatch } from "../model/conversation";
import { parseIsoTime, parseMuteUntil, parsePinnedAt } from "../model/serverTimes";
import { parseStreak, sameStreak } from "../model/streak";
import { createdPatch, storeColumnsPatch } from "./conversationPatch";
import type { MergeOptions, ServerConversationItem } from "./inputs";

/** What one conversation of the server's list changes in the local one; null when it changes nothing. */
export function mergeServerItem(
  local: ConversationMeta | null | undefined,
  item: ServerConversationItem,
  now: number,
  { authoritative = false, askedWith }: MergeOptions = {},
): ConversationPatch | null {
  if (!local) return createdPatch(conversationOf(item, now));

  // Without a snapshot in `askedWith` the chat is compared with itself, so the item's settings are
  // taken.
  const patch = storeColumnsPatch(local, {
    ...takenColumns(local, item, authoritative),
    ...takenSettings(local, item, askedWith?.[item.id] ?? local),
  });
  // Handled apart from the other columns, and may be the sole change: then `patch` is empty and
  // the stored conversation itself is the base.
  const lastMessageAt = laterTime(item.lastMessageAt, local.lastMessageAt);
  if (lastMessageAt === undefined) return patch ?? null;
  const { meta = local, changed = [] } = patch ?? {};
  return { meta: { ...meta, lastMessageAt }, changed: [...changed, "lastMessageAt"] };
}

function conversationOf(item: ServerConversationItem, now: number): ConversationMeta {
  // `createdAt` steps in when `lastMessageAt` is absent, not when it is unreadable: that, like a
  // time of 0, gives `now`.
  return withoutAbsent<ConversationMeta>({
    id: item.id,
    type: item.conversationType === "group" ? "group" : "direct",
    peerUserId: item.peerUserId ?? undefined,
    title: optionalName(item.title),
    avatarId: item.avatarId ?? undefined,
    lastMessageAt: parseIsoTime(item.lastMessageAt ?? item.createdAt) || now,
    lastMessagePreview: "",
    unreadCount: 0,
    peerDeliveredUpTo: parseIsoTime(item.outboxDeliveredUpTo) || undefined,
    peerReadUpTo: parseIsoTime(item.outboxReadUpTo) || undefined,
    muteUntil: parseMuteUntil(item.muteUntil),
    pinnedAt: parsePinnedAt(item.pinnedAt),
    streak: parseStreak(item.streak),
    streakHidden: isStreakHidden(item) || undefined,
    readOnly: item.readOnly === true || undefined,
    closed: item.closed === true || undefined,
  });
}

// A list may be older than the updates that were applied while it was on its way. So it only fills in a
// title or an avatar, moves marks forward, and lifts a restriction only when it is authoritative.
function takenColumns(
  local: ConversationMeta,
  item: ServerConversationItem,
  authoritative: boolean,
): StorePatch {
  // Undefined means no change, so a `false` from a list that is not authoritative has no effect,
  // while `true` is taken from either kind.
  const restriction = (value: boolean | undefined) => (value === true || authoritative ? value : undefined);
  return {
    peerUserId: item.peerUserId || undefined,
    title: local.title || optionalName(item.title),
    avatarId: local.avatarId || item.avatarId || undefined,
    peerDeliveredUpTo: laterTime(item.outboxDeliveredUpTo, local.peerDeliveredUpTo),
    peerReadUpTo: laterTime(item.outboxReadUpTo, local.peerReadUpTo),
    readOnly: restriction(item.readOnly),
    closed: restriction(item.closed),
  };
}

/** `before` is the chat as it was when the list was asked for. */
function takenSettings(
  local: ConversationMeta,
  item: ServerConversationItem,
  before: ConversationMeta,
): StorePatch {
  // Each setting is judged by itself. If the mute was changed after the list was asked for, the
  // item's mute is skipped, yet its pin is still taken. A failed check spreads `false`, which adds
  // no key.
  return {
    ...(local.muteUntil === before.muteUntil && { muteUntil: parseMuteUntil(item.muteUntil) ?? null }),
    ...(local.pinnedAt === before.pinnedAt && { pinnedAt: parsePinnedAt(item.pinnedAt) ?? null }),
    ...(sameStreak(local.streak, before.streak) &&
      local.streakHidden === before.streakHidden &&
      takenStreak(local, item)),
  };
}

function takenStreak(local: ConversationMeta, item: ServerConversationItem): StorePatch {
  // An item without the field says nothing of the streak; null says that there is none, and clears
  // it.
  if (item.streak === undefined) return {};
  const streak = parseStreak(item.streak);
  return {
    streak: sameStreak(streak, local.streak) ? undefined : (streak ?? null),
    streakHidden: isStreakHidden(item),
  };
}

/**
 * The flag travels inside the item's streak but is stored beside it; without a streak it is false.
 */
function isStreakHidden({ streak }: ServerConversationItem): boolean {
  return isRecord(streak) && streak.hidden === true;
}

/**
 * Gives the time only if it is strictly later: 51 against 50 gives 51, but 50 gives undefined.
 * Unreadable text counts as 0.
 */
function laterTime(text: string | null | undefined, than = 0): number | undefined {
  const time = parseIsoTime(text) ?? 0;
  return time > than ? time : undefined;
}
