// The key of a session reaches the members in its first message. Whoever has missed that asks a sharer for it.
import { encodeLiveKeyEnvelope, encodeLiveKeyRequestEnvelope } from "../../content/envelope/encode";
import { sendAddressedKeyEnvelope } from "../../engine/chatEngine";
import { isActiveParticipant } from "../../engine/participants";
import { now } from "../../platform/clock";
import { myUserId } from "../../session/account/myUserId";
import { liveKeyFor, rememberLiveKey } from "./liveKeys";
import { useLiveLocationStore } from "./liveLocationStore";
import { activeShares, keyRequestTarget } from "./rules";

/**
 * A session's key is asked for at most once in this time. A request after it starts the ten
 * minutes of `KEY_REQUEST_LIFE_MS` anew.
 */
export const KEY_REQUEST_SPACING_MS = 30_000;
/** An answer counts for this long after its request. */
const KEY_REQUEST_LIFE_MS = 600_000;

/** By session id. */
const requestedAt = new Map<string, number>();

/**
 * Reads the store at each call, because the session can change across the awaits below.
 */
const sessionOf = (conversationId: string) => useLiveLocationStore.getState().sessions[conversationId];
const refresh = (conversationId: string) => useLiveLocationStore.getState().refresh(conversationId);
/**
 * A session that was never asked about gives infinity. It is therefore neither too recent to ask
 * for nor pending.
 */
const sinceRequest = (sessionId: string) => now() - (requestedAt.get(sessionId) ?? Number.NEGATIVE_INFINITY);

/**
 * The end is exclusive: an answer that comes exactly 600,000 ms after the request is too late.
 */
export const isLiveKeyRequestPending = (sessionId: string) => sinceRequest(sessionId) < KEY_REQUEST_LIFE_MS;

/**
 * After this no answer to an earlier request is accepted, and the next request may go out at once.
 */
export function forgetKeyRequests(): void {
  requestedAt.clear();
}

/** Never fails. */
export async function requestLiveKey(conversationId: string): Promise<void> {
  const session = sessionOf(conversationId);
  // The store's `keyMissing` decides here, so a conversation needs a refresh before its key can be
  // asked for.
  if (!session?.keyMissing || sinceRequest(session.sessionId) < KEY_REQUEST_SPACING_MS) return;
  const target = keyRequestTarget(activeShares(session.shares, now()), myUserId());
  if (!target) return;

  // Noted before the send is awaited, so that a second call meanwhile finds it and stops. A send
  // that fails keeps the time too, and the next try waits out the spacing.
  requestedAt.set(session.sessionId, now());
  const request = encodeLiveKeyRequestEnvelope(conversationId, session.sessionId);
  await sendAddressedKeyEnvelope(conversationId, target.userId, target.deviceId, request).catch((error) =>
    console.warn("[live] запрос ключа не ушёл:", error),
  );
}

export async function acceptLiveStartKey(
  conversationId: string,
  sessionId: string,
  key: string,
): Promise<void> {
  // The start message can arrive before the store has heard of its session, so the server is asked
  // then. If that gives no session either, the id stays undefined and the key is taken only where
  // the conversation holds none.
  const isKnown = sessionOf(conversationId)?.sessionId === sessionId;
  const knownSessionId = isKnown ? sessionId : (await refresh(conversationId))?.sessionId;
  // The store opened its shares without this key. The second refresh opens them again, now with
  // it.
  if (await rememberLiveKey(conversationId, sessionId, key, { kind: "peer", knownSessionId }))
    await refresh(conversationId);
}

export async function acceptRequestedLiveKey(
  conversationId: string,
  sessionId: string,
  key: string,
): Promise<boolean> {
  const session = sessionOf(conversationId);
  // A peer's key counts only as an answer: the key must still be missing, the session must be the
  // present one, and a request must be pending.
  if (!session?.keyMissing || session.sessionId !== sessionId || !isLiveKeyRequestPending(sessionId)) {
    console.warn("[live] непрошеный ключ сессии — отброшен");
    return false;
  }
  // False when another key is held for this session already. The request then stays pending.
  if (!(await rememberLiveKey(conversationId, sessionId, key, { kind: "peer", knownSessionId: sessionId })))
    return false;
  // One request admits one key. A second answer from another device finds nothing pending and is
  // dropped.
  requestedAt.delete(sessionId);
  await refresh(conversationId);
  return true;
}

/** Every device that holds the key answers, whether it shares or not. */
export async function answerLiveKeyRequest(
  conversationId: string,
  sessionId: string,
  userId: string,
  deviceId: string,
): Promise<void> {
  // Null when this device holds the key of a different session, so a request about an old session
  // gets no answer.
  const key = await liveKeyFor(conversationId, sessionId);
  if (!key || !isActiveParticipant(conversationId, userId)) return;
  const answer = encodeLiveKeyEnvelope(conversationId, sessionId, key);
  await sendAddressedKeyEnvelope(conversationId, userId, deviceId, answer).catch((error) =>
    console.warn("[live] выдача ключа не ушла:", error),
  );
}
