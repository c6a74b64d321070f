/*
 * Holds the decisions of live location as pure functions: when a fix is worth posting, whether a
 * received point may change a session, whom to ask for a key and which shares get an avatar on the
 * map. The current time, the viewer and the shares all come in as arguments, and no input is
 * changed, so callers can pass store state directly. Times are in milliseconds and distances in
 * metres.
 */
import { distanceMeters, type GeoPoint } from "../geoPoint";
import type { LiveSession, LiveSessionShare, PlacedShare, Viewer } from "./liveSession";

/** A fix this long after the last one is posted even without movement. */
export const LIVE_KEEPALIVE_MS = 120_000;
export const LIVE_MIN_INTERVAL_MS = 15_000;
export const LIVE_MIN_MOVE_M = 25;
/**
 * This is longer than two keepalives (240 s), so a single missed post does not yet make a share
 * stale.
 */
export const STALE_AFTER_MS = 300_000;
export const MAP_AVATAR_LIMIT = 20;

export interface TimedPoint {
  point: GeoPoint;
  ts: number;
}

export type PointDecision =
  | { kind: "apply"; shareIndex: number }
  | { kind: "drop"; reason: "noSession" | "otherSession" | "mine" | "unknownShare" | "stale" };

export interface MarkerSplit {
  avatars: PlacedShare[];
  clustered: PlacedShare[];
}

export function shouldSendLiveFix(last: TimedPoint | null | undefined, next: TimedPoint): boolean {
  if (!last) return true;
  const elapsed = next.ts - last.ts;
  if (elapsed >= LIVE_KEEPALIVE_MS) return true;
  // Both conditions must hold: 30 m after 10 s waits, and so does 10 m after 60 s. A fix older
  // than the last gives a negative time and is not posted.
  return elapsed >= LIVE_MIN_INTERVAL_MS && distanceMeters(last.point, next.point) >= LIVE_MIN_MOVE_M;
}

/**
 * The order of the checks decides the reason: an own point is reported as such even if the session
 * has no share for it. The index returned is valid only for the very list of shares that was
 * passed in.
 */
export function applyPointDecision(
  session: LiveSession | undefined,
  point: { sessionId: string; userId: string; deviceId: string; updatedAt: number },
  myDeviceId: string | null | undefined,
): PointDecision {
  if (!session) return { kind: "drop", reason: "noSession" };
  if (point.sessionId !== session.sessionId) return { kind: "drop", reason: "otherSession" };
  if (point.deviceId === myDeviceId) return { kind: "drop", reason: "mine" };

  const shareIndex = session.shares.findIndex(
    ({ userId, deviceId }) => userId === point.userId && deviceId === point.deviceId,
  );
  // When nothing matches, the index is -1 and this reads undefined, which the next line catches.
  const share = session.shares[shareIndex];
  if (!share) return { kind: "drop", reason: "unknownShare" };

  // A share without a time accepts any real number. NaN compares false, so an unreadable time is
  // dropped as stale.
  const isNewer = point.updatedAt > (share.updatedAt ?? Number.NEGATIVE_INFINITY);
  return isNewer ? { kind: "apply", shareIndex } : { kind: "drop", reason: "stale" };
}

export const activeShares = (shares: readonly LiveSessionShare[], now: number) =>
  shares.filter(({ until }) => until > now);

export const isPlaced = (share: LiveSessionShare): share is PlacedShare => share.snapshot !== null;

export const isMineHere = ({ userId, deviceId }: LiveSessionShare, me: Viewer) =>
  userId === me.userId && deviceId === me.deviceId;

/**
 * A share that has never had an update counts as stale; one exactly 300 s old does not yet.
 */
export const isStale = ({ updatedAt }: LiveSessionShare, now: number) =>
  updatedAt === null || now - updatedAt > STALE_AFTER_MS;

export const shareKey = ({ userId, deviceId }: LiveSessionShare) => `${userId}:${deviceId}`;

const newestFirst = (a: LiveSessionShare, b: LiveSessionShare) => (b.updatedAt ?? 0) - (a.updatedAt ?? 0);

/** The device that posted last is the likeliest to be online, and it holds the key. */
export function keyRequestTarget(
  shares: readonly LiveSessionShare[],
  myUserId: string,
): LiveSessionShare | null {
  // The filter makes a new array, so the sort leaves the caller's list alone. Shares without a
  // time count as 0 and come last, and equal times keep their order.
  return shares.filter(({ userId }) => userId !== myUserId).sort(newestFirst)[0] ?? null;
}

/** Everybody is named once, and the user last. */
export function liveUserIds(shares: readonly LiveSessionShare[], myUserId: string): string[] {
  const userIds = new Set(shares.map(({ userId }) => userId));
  // A Set keeps the order of first appearance, and delete tells whether the user was in it, so the
  // user is added only if sharing.
  return userIds.delete(myUserId) ? [...userIds, myUserId] : [...userIds];
}

/** The user's own shares always get an avatar, and the nearest of the others get those that are left. */
export function splitMarkers(
  shares: readonly LiveSessionShare[],
  me: { userId: string; point?: GeoPoint | null },
  limit = MAP_AVATAR_LIMIT,
): MarkerSplit {
  const placed = shares.filter(isPlaced);
  const mine = placed.filter(({ userId }) => userId === me.userId);
  // Without a known position, the user's first placed share is the centre; without that too, the
  // others are ordered by latest update.
  const reference = me.point ?? mine[0]?.snapshot;
  const others = placed
    .filter(({ userId }) => userId !== me.userId)
    .sort((a, b) =>
      reference
        ? distanceMeters(reference, a.snapshot) - distanceMeters(reference, b.snapshot)
        : newestFirst(a, b),
    );
  // More own shares than the limit would make this negative, and a slice to -2 would hand avatars
  // to all but the last two others.
  const room = Math.max(0, limit - mine.length);
  return { avatars: [...others.slice(0, room), ...mine], clustered: others.slice(room) };
}
