import { E2eeError, wrongSender } from "./errors";
import {
  createInboundGroupSession,
  decryptWithInboundGroupSession,
  exportInboundGroupSessionAt,
  exportInboundGroupSessionKey,
  inboundFirstKnownIndex,
} from "./olm/groupSteps";
import { groupInKeyOf, ownerKeyOf } from "./store/storage";
import type { Task } from "./task";
import type { GroupPlaintext, RoomKey, RoomKeyExport } from "./types";

/** libolm cuts an index to 32 bits: a larger one would start again at the session's first message. */
const MAX_MESSAGE_INDEX = 2 ** 32 - 1;

/** A ratchet only goes forward by less than this; libolm treats a larger step as going backwards. */
const MAX_RATCHET_STEPS = 2 ** 31;

/**
 * Of two keys for one session, the one that opens earlier messages is kept. An exported key is not signed, so
 * any member could make one up: when the two disagree, only a key from the session's owner replaces the
 * stored one.
 */
export async function handleRoomKey(
  { keyring }: Task,
  conversationId: string,
  senderKey: string,
  { sessionId, sessionKey, exported, fromOwner = !exported }: RoomKey,
): Promise<void> {
  const pickleKey = await keyring.unlock();
  const offered = createInboundGroupSession(pickleKey, sessionKey, exported === true);
  if (offered.sessionId !== sessionId) {
    throw new E2eeError("BAD_ROOM_KEY", "e2ee: sessionId конверта не совпадает с session_key");
  }

  const key = groupInKeyOf(conversationId, senderKey, sessionId);
  const held = await keyring.inboundSessions.read(key);
  if (held && leadsTo(pickleKey, held, offered.sessionPickle)) return;
  if (held && !fromOwner && !leadsTo(pickleKey, offered.sessionPickle, held)) {
    throw new E2eeError("BAD_ROOM_KEY", "e2ee: пересланный ключ не сходится с сохранённым");
  }
  await keyring.inboundSessions.write(key, offered.sessionPickle);
}

export async function exportGroupKeyAt(
  { keyring }: Task,
  conversationId: string,
  senderKey: string,
  sessionId: string,
  index: number,
): Promise<RoomKeyExport | null> {
  const pickle = await keyring.inboundSessions.read(groupInKeyOf(conversationId, senderKey, sessionId));
  if (!pickle || index > MAX_MESSAGE_INDEX) return null;
  const pickleKey = await keyring.unlock();
  const fromIndex = Math.max(index, inboundFirstKnownIndex(pickleKey, pickle));
  return { ...exportInboundGroupSessionAt(pickleKey, pickle, fromIndex), fromIndex };
}

export async function checkKeyOwner(
  { keyring: { storage }, directory }: Task,
  identityKey: string,
  userId: string,
): Promise<void> {
  const owner = await storage.get(ownerKeyOf(identityKey));
  if (!owner || owner === userId) return;
  if (!(await directory.hasKey(userId, identityKey))) throw wrongSender();
  await storage.set(ownerKeyOf(identityKey), userId);
}

export async function decryptGroupWithIndex(
  { keyring }: Task,
  conversationId: string,
  senderKey: string,
  sessionId: string,
  body: string,
): Promise<GroupPlaintext> {
  const key = groupInKeyOf(conversationId, senderKey, sessionId);
  const pickle = await keyring.inboundSessions.read(key);
  if (!pickle) throw new E2eeError("NO_GROUP_KEY", "e2ee: нет ключа группы для этой сессии");
  const { sessionPickle, ...decrypted } = decryptWithInboundGroupSession(
    await keyring.unlock(),
    pickle,
    body,
  );
  keyring.inboundSessions.advance(key, sessionPickle);
  return decrypted;
}

/** Whether one session, ratcheted forward, becomes the other. */
function leadsTo(pickleKey: string, from: string, to: string): boolean {
  const index = inboundFirstKnownIndex(pickleKey, to);
  const steps = index - inboundFirstKnownIndex(pickleKey, from);
  if (steps < 0 || steps >= MAX_RATCHET_STEPS) return false;
  const reached = exportInboundGroupSessionAt(pickleKey, from, index);
  return reached.sessionKey === exportInboundGroupSessionKey(pickleKey, to).sessionKey;
}
