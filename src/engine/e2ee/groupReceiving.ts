import { E2eeError, wrongSender } from "./errors";
import {
  createInboundGroupSession,
  decryptWithInboundGroupSession,
  exportInboundGroupSessionAt,
  exportInboundGroupSessionKey,
  inboundFirstKnownIndex,
} from "./olm/groupSteps";
import { groupInKeyOf } from "./store/storage";
import type { Task } from "./task";
import type { GroupPlaintext, RoomKey, RoomKeyExport } from "./types";

/** Of two keys for one session, the one that reaches further back is kept. */
export async function handleRoomKey(
  { keyring }: Task,
  conversationId: string,
  senderKey: string,
  { sessionId, sessionKey, exported }: RoomKey,
): Promise<void> {
  const pickleKey = await keyring.unlock();
  const offered = createInboundGroupSession(pickleKey, sessionKey, exported === true);
  if (offered.sessionId !== sessionId) {
    throw new E2eeError("BAD_ROOM_KEY", "e2ee: sessionId конверта не совпадает с session_key");
  }

  const key = groupInKeyOf(conversationId, senderKey, sessionId);
  const held = await keyring.inboundSessions.read(key);
  if (held && inboundFirstKnownIndex(pickleKey, held) <= offered.firstKnownIndex) return;
  // An export bears no signature, so any member could make one up and have it replace a working key.
  if (held && exported && !leadsTo(pickleKey, offered.sessionPickle, held)) {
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
  if (!pickle) return null;
  const pickleKey = await keyring.unlock();
  const fromIndex = Math.max(index, inboundFirstKnownIndex(pickleKey, pickle));
  return { ...exportInboundGroupSessionAt(pickleKey, pickle, fromIndex), fromIndex };
}

export async function checkKeyOwner({ keyring }: Task, identityKey: string, userId: string): Promise<void> {
  const owner = await keyring.ownerOf(identityKey);
  if (owner && owner !== userId) throw wrongSender();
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

/** Whether the earlier session, ratcheted forward, becomes the later one. */
function leadsTo(pickleKey: string, earlier: string, later: string): boolean {
  const reached = exportInboundGroupSessionAt(pickleKey, earlier, inboundFirstKnownIndex(pickleKey, later));
  return reached.sessionKey === exportInboundGroupSessionKey(pickleKey, later).sessionKey;
}
