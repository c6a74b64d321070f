import { addrKey, type ChatMessage, type MessageRef } from "../model/message";
import type { ReactionRow } from "../model/reaction";

export const QUICK_REACTIONS = ["👍", "❤️", "😂", "😮", "😢", "🙏"] as const;
export const REACTIONS_PER_USER = 1;
/** Chips shown before the rest are summed up. */
export const REACTION_TOP = 3;
/** A chip with no more reactors than this shows their avatars in place of a count. */
export const REACTION_AVATARS_MAX = 2;
/** The user's own chip pops only this soon after the tap, not each time it scrolls into view. */
export const REACTION_POP_WINDOW_MS = 2000;

/** One chip under a message. */
export interface ReactionSummary {
  emoji: string;
  count: number;
  mine: boolean;
  /** The user first, the others in the order of their reactions. */
  reactorIds: string[];
  myReactedAt?: number;
}

export type ReactionChipFace = { kind: "avatars"; userIds: string[] } | { kind: "count"; label: string };

type Reactable = Pick<ChatMessage, "deleted" | "kind" | "status" | "msgId" | "serverId">;

export function reactionKey(message: MessageRef): string {
  return addrKey(message);
}

export function reactionRowKey(row: Pick<ReactionRow, "targetSenderId" | "targetMsgId">): string {
  return reactionKey({ senderId: row.targetSenderId, msgId: row.targetMsgId });
}

export function canReact(message: Reactable): boolean {
  if (message.deleted || message.kind === "system") return false;
  // A message that could not be decrypted stands under its server id, by which no peer knows it.
  if (message.serverId === message.msgId) return false;
  return message.status === "sent" || message.status === "received";
}

export function canAddReaction(message: Reactable, summaries: readonly ReactionSummary[]): boolean {
  return canReact(message) && !summaries.some((summary) => summary.mine);
}

export function myReactionSet(rows: readonly ReactionRow[] | undefined, myUserId: string): string[] {
  return rows?.find((row) => row.reactorId === myUserId)?.emoji ?? [];
}

/** Choosing an emoji again withdraws it; a new one pushes the oldest out. */
export function nextReactionSet(
  current: readonly string[],
  emoji: string,
  limit = REACTIONS_PER_USER,
): string[] {
  if (current.includes(emoji)) return current.filter((chosen) => chosen !== emoji);
  return [...current, emoji].slice(-Math.max(1, limit));
}

/** The user's own chips first, then the most chosen, then the earliest. */
export function summarizeReactions(
  rows: readonly ReactionRow[] | undefined,
  myUserId: string,
): ReactionSummary[] {
  const byEmoji = new Map<string, ReactionSummary>();
  for (const row of rows?.toSorted((a, b) => a.reactedAt - b.reactedAt) ?? []) {
    for (const emoji of row.emoji) {
      const summary = byEmoji.get(emoji) ?? { emoji, count: 0, mine: false, reactorIds: [] };
      byEmoji.set(emoji, withReactor(summary, row, myUserId));
    }
  }
  // The map holds the emoji in the order of their first use, which a stable sort keeps among equals.
  return [...byEmoji.values()].sort((a, b) => Number(b.mine) - Number(a.mine) || b.count - a.count);
}

function withReactor(summary: ReactionSummary, row: ReactionRow, myUserId: string): ReactionSummary {
  if (summary.reactorIds.includes(row.reactorId)) return summary;
  const count = summary.count + 1;
  if (row.reactorId !== myUserId) {
    return { ...summary, count, reactorIds: [...summary.reactorIds, row.reactorId] };
  }
  const reactorIds = [myUserId, ...summary.reactorIds];
  return { ...summary, count, reactorIds, mine: true, myReactedAt: row.reactedAt };
}

/** The user's own chip does not take one of the `top` places. */
export function shownChipCount(summaries: readonly ReactionSummary[], top = REACTION_TOP): number {
  return Math.min(summaries.length, summaries[0]?.mine ? top + 1 : top);
}

export function hiddenReactionCount(summaries: readonly ReactionSummary[], shown: number): number {
  return summaries.slice(shown).reduce((sum, summary) => sum + summary.count, 0);
}

export function reactionChipFace({ count, reactorIds }: ReactionSummary): ReactionChipFace {
  return count <= REACTION_AVATARS_MAX && reactorIds.length === count
    ? { kind: "avatars", userIds: reactorIds }
    : { kind: "count", label: formatReactionCount(count) };
}

/** Always rounds down, so that 999999 is not "1000K". */
export function formatReactionCount(count: number): string {
  if (count < 1000) return String(count);
  const [unit, suffix] = count < 1_000_000 ? [1000, "K"] : [1_000_000, "M"];
  const tenths = Math.floor((count * 10) / unit);
  return `${tenths < 100 ? tenths / 10 : Math.floor(tenths / 10)}${suffix}`;
}

export function shouldPopMyReaction(myReactedAt: number | undefined, now: number): boolean {
  return myReactedAt !== undefined && now >= myReactedAt && now - myReactedAt < REACTION_POP_WINDOW_MS;
}

export function allReactors(summaries: readonly ReactionSummary[]): { emoji: string; userId: string }[] {
  return summaries.flatMap(({ emoji, reactorIds }) => reactorIds.map((userId) => ({ emoji, userId })));
}
