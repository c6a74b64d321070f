import { isRecord } from "../../foundation/json";
import { now } from "../../platform/clock";
import type { LiveSession } from "./liveSession";
import { activeShares } from "./rules";

/** A conversation whose session is known to have ended has `undefined`, which hides its stored copy. */
export type LiveSessions = Record<string, LiveSession | undefined>;

const isSession = (value: unknown): value is LiveSession =>
  isRecord(value) &&
  typeof value.sessionId === "string" &&
  Array.isArray(value.shares) &&
  value.shares.every(isRecord);

/** The device keeps only who shares until when, never where. */
export function worthKeeping(sessions: unknown): LiveSessions {
  const kept: LiveSessions = {};
  for (const [conversationId, session] of Object.entries(isRecord(sessions) ? sessions : {})) {
    if (!isSession(session) || activeShares(session.shares, now()).length === 0) continue;
    kept[conversationId] = {
      ...session,
      shares: session.shares.map((share) => ({ ...share, snapshot: null })),
    };
  }
  return kept;
}
