/*
 * Gives a component one conversation's session from the store, together with the time, this
 * device's id and how far loading has come. Effects drive the store: one learns a conversation it
 * has no entry for, one refreshes at once, one repeats that while a session exists, and one asks
 * for a missing key. Passing no refreshMs turns off both kinds of refresh.
 */
import { useEffect, useLayoutEffect, useState } from "react";
import { bestEffort } from "../../foundation/async/bestEffort";
import { AppState } from "../../foundation/trackedToolkit";
import { now, setRepeating, setTimer } from "../../platform/clock";
import { getOrCreateDeviceId } from "../../session/device/deviceId";
import { KEY_REQUEST_SPACING_MS, requestLiveKey } from "./keyExchange";
import { useLiveLocationStore } from "./liveLocationStore";
import type { LiveSession } from "./liveSession";

const CLOCK_STEP_MS = 30_000;
/** The clock is read this long after a share's end, so that it has surely passed it. */
const EXPIRY_MARGIN_MS = 500;

/**
 * Shared by all users of the hook, so one mounted after the first reading has the id in its first
 * render.
 */
let knownDeviceId: string | null = null;

/**
 * The timer itself runs on in the background; only the work is skipped there. The returned
 * function stops it.
 */
function repeatInForeground(run: () => unknown, everyMs: number): () => void {
  return setRepeating(() => AppState.currentState === "active" && run(), everyMs);
}

/** Follows a conversation's live session, with a clock that moves on by itself. */
export function useLiveLocation(
  conversationId: string,
  refreshMs?: number,
  keepAsking = refreshMs !== undefined,
) {
  const session = useLiveLocationStore((state) => state.sessions[conversationId]);
  const refresh = useLiveLocationStore((state) => state.refresh);
  const learn = useLiveLocationStore((state) => state.learn);
  // A key whose value is undefined still counts as known, which a look at the session alone could
  // not tell.
  const isKnown = useLiveLocationStore((state) => conversationId in state.sessions);
  const hasSession = session !== undefined;
  // The effect below depends on this id and not on the session object, so an update of the same
  // session does not ask again, while a new session without a key does.
  const keylessSessionId = session?.keyMissing ? session.sessionId : undefined;
  const [wasRefreshed, setRefreshed] = useState(false);

  useEffect(() => {
    if (!isKnown) learn(conversationId);
  }, [learn, conversationId, isKnown]);

  useEffect(() => {
    if (refreshMs !== undefined) void refresh(conversationId).then(() => setRefreshed(true));
  }, [refresh, conversationId, refreshMs]);

  useEffect(() => {
    if (refreshMs === undefined || !hasSession) return;
    return repeatInForeground(() => refresh(conversationId), refreshMs);
  }, [refresh, conversationId, refreshMs, hasSession]);

  useEffect(() => {
    if (!keylessSessionId) return;
    const ask = () => void requestLiveKey(conversationId);
    ask();
    return keepAsking ? repeatInForeground(ask, KEY_REQUEST_SPACING_MS) : undefined;
  }, [conversationId, keylessSessionId, keepAsking]);

  return { session, isKnown, wasRefreshed, now: useSessionClock(session), myDeviceId: useMyDeviceId() };
}

function useSessionClock(session: LiveSession | undefined): number {
  const [time, setTime] = useState(now);

  useEffect(() => setRepeating(() => setTime(now()), CLOCK_STEP_MS), []);

  // A layout effect runs before the paint, so the old time is not shown beside a new session.
  useLayoutEffect(() => {
    if (!session?.shares.length) return;
    // By a clock that is a step behind, a new share of 30 minutes would have 31 left.
    setTime(now());
    // A share that ends in 12 s moves the clock after 12.5 s, and one already over after 0.5 s.
    // Later ends are left to the 30-second step.
    const firstEnd = Math.min(...session.shares.map(({ until }) => until));
    return setTimer(() => setTime(now()), Math.max(0, firstEnd - now()) + EXPIRY_MARGIN_MS);
  }, [session]);

  return time;
}

function useMyDeviceId(): string | null {
  const [deviceId, setDeviceId] = useState(knownDeviceId);

  useEffect(() => {
    if (deviceId) return;
    const reading = getOrCreateDeviceId().then((read) => {
      knownDeviceId = read;
      setDeviceId(read);
    });
    bestEffort(reading, "[live] deviceId не прочитан:");
  }, [deviceId]);

  return deviceId;
}
