import { getKv, setKv } from "../../chatdata/db/forwarded";
import { isRecord, parseJson } from "../../foundation/json";
import { now } from "../../platform/clock";
import type { LiveSession } from "./liveSession";
import { activeShares } from "./rules";

const STORAGE_NAME = "liveSessions";

/** A conversation whose session is known to have ended has `undefined`, which hides its stored copy. */
export type LiveSessions = Record<string, LiveSession | undefined>;

const isSession = (value: unknown): value is LiveSession =>
  isRecord(value) &&
  typeof value.sessionId === "string" &&
  Array.isArray(value.shares) &&
  value.shares.every(isRecord);

/** The device keeps only who shares until when, never where. */
function worthKeeping(sessions: Record<string, unknown>): LiveSessions {
  const kept: LiveSessions = {};
  for (const [conversationId, session] of Object.entries(sessions)) {
    if (!isSession(session) || activeShares(session.shares, now()).length === 0) continue;
    kept[conversationId] = {
      ...session,
      shares: session.shares.map((share) => ({ ...share, snapshot: null })),
    };
  }
  return kept;
}

export async function readSessions(): Promise<LiveSessions> {
  const stored = parseJson(await getKv(STORAGE_NAME));
  return isRecord(stored) ? worthKeeping(stored) : {};
}

export async function writeSessions(sessions: LiveSessions): Promise<void> {
  await setKv(STORAGE_NAME, JSON.stringify(worthKeeping(sessions)));
}
