// This folder is the live location: a position that a device posts again and again, sealed under a key that only
// the members of the conversation hold. This file starts and stops this device's own shares.
import { useChatStore } from "../../chatdata/chatData";
import type { LiveBubble } from "../../chatdata/ports";
import { sendLiveLocationStart } from "../../engine/chatEngine";
import { Lifetime } from "../../foundation/async/lifetime";
import { isRefusal } from "../../foundation/errors/errorBody";
import { without } from "../../foundation/records";
import { now } from "../../platform/clock";
import type { LiveLocationEvent } from "../../platform/location";
import { uuid } from "../../platform/random";
import { myUserId } from "../../session/account/myUserId";
import { getOrCreateDeviceId } from "../../session/device/deviceId";
import { serverClock } from "../../session/serverClock";
import { forgetKeyRequests, requestLiveKey } from "./keyExchange";
import { forgetAllLiveKeys, liveKeyFor, newLiveKey, rememberLiveKey } from "./liveKeys";
import { liveLocationApi } from "./liveLocationApi";
import { useLiveLocationStore } from "./liveLocationStore";
import { stopLiveSharingNative } from "./locationBridge";
import { owedStops, shareOnServer, stopOnServer } from "./owedStops";
import {
  alive,
  type LiveShare,
  loadMine,
  type OwnShares,
  pruneMine,
  saveMine,
  saveOrWarn,
  syncNative,
  withShares,
} from "./ownShares";
import { forgetLastFix, postFix } from "./postFix";
import { isMineHere } from "./rules";

/** From one sign-out to the next. A share that waits for its answer meanwhile does not begin any more. */
let lifetime = new Lifetime();

const warn = (line: string) => (error: unknown) => console.warn(line, error);

const warnOfList = warn("[live] свои трансляции не прочитаны:");

const syncOrWarn = (shares: OwnShares) => syncNative(shares).catch(warn("[live] натив не обновился:"));

export const myLiveShares = async () => alive(await loadMine(), now());

/** Resolves once the share runs. After a failure nothing of it is left running, here or on the server. */
export async function shareLiveLocation(
  conversationId: string,
  peerUserId: string | null | undefined,
  periodMinutes: number,
): Promise<void> {
  const own = lifetime;
  const newSessionId = uuid();
  const { type, sessionId, until } = await shareOnServer(conversationId, periodMinutes, newSessionId).catch(
    async (error) => {
      if (!isRefusal(error)) await endUnanswered(conversationId, newSessionId);
      throw error;
    },
  );
  const share = { sessionId, until: serverClock.toPhoneTime(until) };
  try {
    const isNew =
      type === "liveLocation.sessionStarted" || (await isAloneWithoutKey(conversationId, sessionId));
    if (isNew) await announce(conversationId, peerUserId ?? undefined, sessionId);
  } catch (error) {
    await stopOnServer([share]);
    throw error;
  }

  const begin = async () => {
    const shares = { ...(await myLiveShares()), [conversationId]: share };
    await saveMine(shares);
    forgetLastFix();
    await syncNative(shares);
  };
  await withShares(() => own.within(begin)).catch(async (error) => {
    await withShares(async () => keepOnly(without(await myLiveShares(), conversationId))).catch(warnOfList);
    await stopOnServer([share]);
    void useLiveLocationStore.getState().refresh(conversationId);
    throw error;
  });

  const session = await useLiveLocationStore.getState().refresh(conversationId);
  if (session?.keyMissing) await requestLiveKey(conversationId);
}

/**
 * The share may run all the same, in a new session or in the one that the chat has. This phone leaves that one only if it
 * was not sharing there before.
 */
async function endUnanswered(conversationId: string, newSessionId: string): Promise<void> {
  const { [conversationId]: known } = useLiveLocationStore.getState().sessions;
  const shares = await myLiveShares().catch(warnOfList);
  const isJoined = known && shares && !shares[conversationId];
  await owedStops.owe(isJoined ? [newSessionId, known.sessionId] : [newSessionId]);
}

/** An earlier try has begun this session, and has told nobody, because it got no answer. */
async function isAloneWithoutKey(conversationId: string, sessionId: string): Promise<boolean> {
  if (await liveKeyFor(conversationId, sessionId)) return false;
  const { session } = await liveLocationApi.getStates(conversationId);
  return session?.shares.every(({ userId }) => userId === myUserId()) ?? false;
}

async function announce(
  conversationId: string,
  peerUserId: string | undefined,
  sessionId: string,
): Promise<void> {
  const key = newLiveKey();
  await rememberLiveKey(conversationId, sessionId, key, { kind: "own" });
  await sendLiveLocationStart(conversationId, peerUserId, sessionId, key);
}

export const stopLiveLocation = (conversationId: string) => stopShare(conversationId);

export async function stopLiveOnBubbleDeleted({
  conversationId,
  senderId,
  sessionId,
}: LiveBubble): Promise<void> {
  if (senderId === myUserId()) await stopShare(conversationId, sessionId);
}

/** Nothing on the screen could stop it any more, and whoever deletes a chat means to share nothing in it. */
export async function stopLiveInGoneChat(conversationId: string): Promise<void> {
  const share = (await myLiveShares())[conversationId];
  const isGone = !useChatStore.getState().conversations[conversationId];
  if (share && isGone) await stopShare(conversationId, share.sessionId);
}

async function keepOnly(shares: OwnShares): Promise<void> {
  await saveOrWarn(shares);
  await syncOrWarn(shares);
}

/** With a session id, only a share in that very session is stopped. */
async function stopShare(conversationId: string, onlySessionId?: string): Promise<void> {
  const outcome = await withShares(async () => {
    // From a list that cannot be read, the share is dropped when the server refuses its next position.
    const shares = (await myLiveShares().catch(warnOfList)) || undefined;
    const removed = shares?.[conversationId];
    if (onlySessionId !== undefined && onlySessionId !== removed?.sessionId) return undefined;
    if (shares) await keepOnly(without(shares, conversationId));
    return { removed };
  });
  if (!outcome) return;

  const share = outcome.removed ?? (await unlistedShare(conversationId));
  await end([conversationId], share ? [share] : []);
}

/** They are off the screen at once, whatever the server has heard. */
async function end(conversationIds: readonly string[], shares: readonly LiveShare[]): Promise<void> {
  const { dropShare, refresh } = useLiveLocationStore.getState();
  const me = await meHere();
  for (const conversationId of conversationIds) dropShare(conversationId, me);
  await stopOnServer(shares);
  for (const conversationId of conversationIds) void refresh(conversationId);
}

const meHere = async () => ({ userId: myUserId(), deviceId: await getOrCreateDeviceId() });

/** The server may hold a share that this device's list lacks, for instance after a stop that never arrived. */
async function unlistedShare(conversationId: string): Promise<LiveShare | undefined> {
  const me = await meHere();
  const session = useLiveLocationStore.getState().sessions[conversationId];
  const share = session?.shares.find((share) => isMineHere(share, me));
  return session && share && { sessionId: session.sessionId, until: share.until };
}

export async function stopAllLiveLocation(): Promise<void> {
  const stopped = await stopAllHere();
  await end(Object.keys(stopped), Object.values(stopped));
}

function stopAllHere(): Promise<OwnShares> {
  return withShares(async () => {
    await stopLiveSharingNative().catch(warn("[live] натив не остановился:"));
    const shares = await loadMine();
    await saveOrWarn({});
    return shares;
  });
}

/** The server has ended these already, so it is not told. A share that has taken the place of one stays. */
function dropShares(conversationIds: readonly string[], refused: OwnShares): Promise<void> {
  return withShares(async () => {
    const shares = await myLiveShares();
    const rest = conversationIds
      .filter((id) => shares[id]?.until === refused[id]?.until)
      .reduce(without, shares);
    await keepOnly(rest);
  });
}

export async function handleLiveEvent(event: LiveLocationEvent): Promise<void> {
  if (event.type === "failed") console.warn("[live] фоновая геолокация не запустилась — трансляция снята");
  if (event.type === "failed" || event.type === "stopAll") return stopAllLiveLocation();

  const handledAt = now();
  const live = await withShares(async () => {
    const { shares, wasPruned } = await pruneMine(handledAt);
    if (event.type === "expired" || wasPruned || Object.keys(shares).length === 0) await syncOrWarn(shares);
    return shares;
  });
  if (event.type !== "position") return;

  const refused = await postFix(live, { ...event, ts: event.ts || handledAt });
  if (refused.length > 0) await dropShares(refused, live);
}

/** Starts the service again after a restart, or after the system has ended it in the background. */
export async function reconcileLiveSharing(): Promise<void> {
  const isServed = await withShares(async () => {
    const { shares } = await pruneMine(now());
    try {
      await syncNative(shares);
      return true;
    } catch (error) {
      console.warn("[live] сверка: натив не поднялся — доли снимаются:", error);
      return false;
    }
  });
  if (!isServed) await stopAllLiveLocation();
}

export async function resetLiveLocationOnLogout({ notifyServer = true } = {}): Promise<void> {
  lifetime.end();
  lifetime = new Lifetime();
  forgetLastFix();
  forgetKeyRequests();
  useLiveLocationStore.getState().clear();
  // The keys must not stay in memory for the next account, even when the database has closed meanwhile.
  const stopped = await stopAllHere().finally(forgetAllLiveKeys);
  if (notifyServer) await stopOnServer(Object.values(stopped));
}
