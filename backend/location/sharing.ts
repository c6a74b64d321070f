/*
 * Starts, stops and feeds the live shares of a user. Sessions are kept by conversation and shares
 * within them by user id, so a user has at most one share in a conversation, bound to the device
 * that began it. Calls first look the session up through `settleLiveSession` or `findLiveSession`,
 * which drop shares that are over, so the decisions after it rest on running shares alone. Begins
 * and stops are announced, while a point goes straight to the connections that watch the
 * conversation.
 */
import { LIVE_PERIODS_MINUTES } from "../../src/wire/location";
import type { Caller } from "../backend";
import { isReadOnly, memberAccounts, membershipOf } from "../chats/conversations";
import { requireOpen } from "../chats/groups";
import { connectionsOf } from "../contacts/presence";
import { countNews } from "../core/flood";
import { refuse } from "../core/refusal";
import { iso, MINUTE_MS } from "../core/time";
import type { LiveSession, LiveShare } from "../state/liveSession";
import { announceSession, endShares, findLiveSession, settleLiveSession } from "./sessions";

const MAX_CHATS_AT_ONCE = 10;

interface ShareRequest {
  conversationId: string;
  periodMinutes: number;
  newSessionId: string;
}

/**
 * Shares in other conversations alone are counted, so renewing or taking over one in the same
 * conversation passes even with ten elsewhere, while an eleventh conversation is refused.
 */
function requireRoom({ backend, account }: Caller, conversationId: string): void {
  const elsewhere = [...backend.state.liveSessions.values()].filter(
    (session) => session.conversationId !== conversationId && session.shares.has(account.id),
  );
  if (elsewhere.length >= MAX_CHATS_AT_ONCE)
    refuse("LIVE_LOCATION_CHATS_LIMIT", { limit: MAX_CHATS_AT_ONCE });
}

function startSession({ backend }: Caller, { conversationId, newSessionId }: ShareRequest): LiveSession {
  // Positions are posted by the session's id alone, so no two sessions may have the same.
  if (findLiveSession(backend, newSessionId)) refuse("INPUT_INVALID");
  const session: LiveSession = { id: newSessionId, conversationId, shares: new Map() };
  // The session is still empty here, and an empty one would stay for good, because `endShares`
  // returns early when no share has ended. `beginShare` therefore adds the first share without
  // awaiting anything in between.
  backend.state.liveSessions.set(conversationId, session);
  return session;
}

/** Starts a session or joins the running one. A share of the user's other device is taken over. */
export function beginShare(caller: Caller, request: ShareRequest): { sessionId: string; until: number } {
  const { backend, account, device } = caller;
  const { conversationId, periodMinutes, newSessionId: requestId } = request;
  const { conversation } = membershipOf(caller, conversationId);
  requireOpen(conversation);
  if (isReadOnly(conversation, account)) refuse("CONTACT_NOT_FOUND");
  if (!LIVE_PERIODS_MINUTES.some((minutes) => minutes === periodMinutes))
    refuse("LIVE_LOCATION_PERIOD_INVALID");

  const running = settleLiveSession(backend, conversationId);
  const earlier = running?.shares.get(account.id);
  // A request sent again gets the first answer: the deadline is not moved, and nothing is counted
  // or announced.
  if (running && earlier?.requestId === requestId) return { sessionId: running.id, until: earlier.until };
  // A new request needs a fresh id. Whoever started the session, stopped while others went on, and
  // asks again with the old id is refused here.
  if (running?.id === requestId) refuse("INPUT_INVALID");
  requireRoom(caller, conversationId);
  countNews(caller);

  const session = running ?? startSession(caller, request);
  const until = backend.now() + periodMinutes * MINUTE_MS;
  const share: LiveShare = { userId: account.id, deviceId: device.id, until, requestId };
  // Setting by user id replaces the share of another device, whose next point is then refused with
  // LIVE_LOCATION_NOT_OWNER.
  session.shares.set(account.id, share);
  announceSession(backend, session);
  return { sessionId: session.id, until };
}

export function stopShare(caller: Caller, sessionId: string): void {
  const { backend, account, device } = caller;
  const session = findLiveSession(backend, sessionId);
  if (!session) return;
  membershipOf(caller, session.conversationId);
  const share = session.shares.get(account.id);
  // A device that was replaced must not end its successor's share.
  if (share?.deviceId === device.id) endShares(backend, session, [share]);
}

/** Whoever has no share hears that it has ended, so a device that was put out of a group stops posting. */
export function postPoint(caller: Caller, sessionId: string, ciphertext: string): void {
  const { backend, account, device } = caller;
  const session = findLiveSession(backend, sessionId) ?? refuse("LIVE_LOCATION_EXPIRED");
  const share = session.shares.get(account.id) ?? refuse("LIVE_LOCATION_EXPIRED");
  if (share.deviceId !== device.id) refuse("LIVE_LOCATION_NOT_OWNER");

  // A viewer drops a point that is no later than the one before.
  const updatedAt = Math.max(backend.now(), (share.point?.updatedAt ?? 0) + 1);
  // With the last point at 1000 and the clock at 1000, or set back to 990, the new time is 1001.
  // The share holds just its latest point.
  share.point = { updatedAt, ciphertext };

  const { conversationId } = session;
  const point = { conversationId, sessionId, userId: account.id, deviceId: device.id, ciphertext };
  const watchers = memberAccounts(backend, membershipOf(caller, conversationId).conversation)
    .flatMap((member) => connectionsOf(backend, member))
    .filter(({ watchedConversationId }) => watchedConversationId === conversationId);
  for (const watcher of watchers) {
    watcher.emit("realtimeEvent", { type: "liveLocationPoint", ...point, updatedAt: iso(updatedAt) });
  }
}
