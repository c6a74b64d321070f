import { ApiErrorCode, getErrorCode } from "../../foundation/errors/apiError";
import { myUserId } from "../../session/account/myUserId";
import { getOrCreateDeviceId } from "../../session/device/deviceId";
import { serverClock } from "../../session/serverClock";
import { liveKeyFor } from "./liveKeys";
import { liveLocationApi } from "./liveLocationApi";
import { useLiveLocationStore } from "./liveLocationStore";
import type { LiveSnapshot } from "./liveSession";
import type { OwnShares } from "./ownShares";
import { shouldSendLiveFix, type TimedPoint } from "./rules";
import { sealSnapshot } from "./snapshots";

/** This is the last fix that any conversation took. The object is replaced when a share begins. */
let posted: { last?: TimedPoint } = {};

/** The next fix is then posted whatever came before it. */
export function forgetLastFix(): void {
  posted = {};
}

/** The hub's echo of an own point is dropped. Without this, the sharer alone would see a share that never updates. */
async function showOwnPoint(point: { conversationId: string; sessionId: string; ciphertext: string }) {
  const sharer = { userId: myUserId(), deviceId: await getOrCreateDeviceId() };
  const updatedAt = new Date(serverClock.now()).toISOString();
  await useLiveLocationStore
    .getState()
    .applyPoint({ type: "liveLocationPoint", ...point, ...sharer, updatedAt }, null);
}

async function postTo(conversationId: string, sessionId: string, fix: LiveSnapshot) {
  try {
    const key = await liveKeyFor(conversationId, sessionId);
    if (!key) return "skipped";
    const ciphertext = await sealSnapshot(key, fix);
    await liveLocationApi.update(sessionId, ciphertext);
    await showOwnPoint({ conversationId, sessionId, ciphertext });
    return "sent";
  } catch (error) {
    const code = getErrorCode(error);
    if (code === ApiErrorCode.LiveLocationNotOwner || code === ApiErrorCode.LiveLocationExpired)
      return "refused";
    console.warn("[live] обновление не ушло:", code ?? "сеть");
    return "skipped";
  }
}

/** Posts a fix that is worth it to every share, and answers with the conversations whose share the server has ended. */
export async function postFix(shares: OwnShares, fix: LiveSnapshot): Promise<string[]> {
  // A post that is still under way when a share begins must not count as that share's first.
  const record = posted;
  const timed = { point: { lat: fix.lat, lon: fix.lon }, ts: fix.ts };
  if (!shouldSendLiveFix(record.last, timed)) return [];

  const outcomes = await Promise.all(
    Object.entries(shares).map(([conversationId, { sessionId }]) => postTo(conversationId, sessionId, fix)),
  );
  if (outcomes.includes("sent")) record.last = timed;
  return Object.keys(shares).filter((_, index) => outcomes[index] === "refused");
}
