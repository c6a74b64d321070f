import type { HealRequest } from "../../../chatdata/model/bookkeeping";

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
export const DAY_MS = 24 * HOUR_MS;

/**
 * This wait lets several unreadable messages share one request, and gives a key that is right behind them
 * time to arrive.
 */
export const HEAL_BATCH_MS = 1500;
export const STAGE_GAP_MS = 30_000;

/** The pause after rounds 0, 1 and 2, and after every later one. */
export const ROUND_BACKOFF_MS = [MINUTE_MS, 10 * MINUTE_MS, HOUR_MS, 6 * HOUR_MS] as const;
export const GIVE_UP_AFTER_MS = 14 * DAY_MS;
export const PARTICIPANTS_PER_STAGE = 5;

/**
 * Anybody can send what cannot be opened, and each such message would have this phone write to several others. So in this
 * time only so many requests go out for the messages of one sender.
 */
export const REQUESTS_PER_SENDER = 5;
export const SENDER_PAUSE_MS = 5000;

/** Whoever writes to a group begins a new session when a member has left it, and nobody has so many such days. */
export const KEYS_PER_SENDER_AND_DAY = 200;

/** So many of one sender are tried. All keys of a session open the same messages, except those from before a key's start. */
export const KEYS_TRIED_PER_SESSION = 10;

export const RESEND_MAX_MESSAGES = 50;
export const RESEND_WINDOW_MS = 7 * DAY_MS;

/**
 * This limits the inner envelopes of one answer, and leaves room for escaping and encryption within a
 * payload.
 */
export const RESEND_CHUNK_BYTES = 10_000;

/** A group request asks the sender's devices, then the user's own, and only then the other members. */
export const OWNER_STAGE = 0;
export const OWN_DEVICES_STAGE = 1;
const FIRST_MEMBERS_STAGE = 2;

type Position = Pick<HealRequest, "stage" | "round">;

export function directHealId(conversationId: string, senderId: string): string {
  return `d:${conversationId}:${senderId}`;
}

export function groupHealId(conversationId: string, senderKey: string, sessionId: string): string {
  return `g:${conversationId}:${senderKey}:${sessionId}`;
}

export function groupStageCount(others: number): number {
  return FIRST_MEMBERS_STAGE + Math.ceil(others / PARTICIPANTS_PER_STAGE);
}

export function participantsForStage(stage: number, others: readonly string[]): string[] {
  if (stage < FIRST_MEMBERS_STAGE) return [];
  const first = (stage - FIRST_MEMBERS_STAGE) * PARTICIPANTS_PER_STAGE;
  return others.slice(first, first + PARTICIPANTS_PER_STAGE);
}

export function afterStage(
  { stage, round }: Position,
  stageCount: number,
  now: number,
): Position & { nextAt: number } {
  if (stage + 1 < stageCount) return { stage: stage + 1, round, nextAt: now + STAGE_GAP_MS };
  return { stage: 0, round: round + 1, nextAt: now + (ROUND_BACKOFF_MS[round] ?? ROUND_BACKOFF_MS[3]) };
}

export function isGivenUp(createdAt: number, dueAt: number): boolean {
  return dueAt - createdAt >= GIVE_UP_AFTER_MS;
}

export function resendable(sentAt: number, now: number): boolean {
  return now - sentAt <= RESEND_WINDOW_MS;
}

/** In order. An item that is larger than the limit travels alone. */
export function chunkResends<Item extends { bytes: number }>(
  items: readonly Item[],
  limit = RESEND_CHUNK_BYTES,
): Item[][] {
  const chunks: Item[][] = [];
  let bytes = 0;
  for (const item of items) {
    const current = chunks.at(-1);
    if (current && bytes + item.bytes <= limit) {
      current.push(item);
      bytes += item.bytes;
    } else {
      chunks.push([item]);
      bytes = item.bytes;
    }
  }
  return chunks;
}
