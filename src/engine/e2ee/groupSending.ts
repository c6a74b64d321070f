import { encodeRoomKeyEnvelope } from "../../content/envelope/encode";
import { httpErrorCode } from "../../foundation/errors/errorBody";
import { chunks } from "../../foundation/lists";
import { ApiErrorCode } from "../../wire/errors";
import type { DeviceDirectory } from "./deviceDirectory";
import { encryptForDevicesLocked } from "./deviceEncryption";
import { E2eeError } from "./errors";
import {
  createInboundGroupSession,
  createOutboundGroupSession,
  encryptWithGroupSession,
  exportGroupSessionKey,
} from "./olm/groupSteps";
import { MEGOLM_ALGORITHM, type MegolmPayload } from "./payloads";
import {
  GROUP_OUTBOUND_VERSION,
  type GroupOutboundRecord,
  readOutbound,
  writeOutbound,
} from "./store/groupRecords";
import { readSessionRecords } from "./store/sessionRecords";
import { groupInKeyOf, groupOutKeyOf } from "./store/storage";
import { addressOf, type DeviceTarget, targetsOf, thisDevice } from "./targets";
import type { Task } from "./task";
import type { DeviceCiphertext, GroupEncryptResult, RoomKey } from "./types";

/** Enough to hide the latency of the calls, and few enough not to get in the way of others. */
const LISTS_AT_A_TIME = 10;

/**
 * Asks for the device lists that are not known yet, and gives the users who can get keys. It runs before the message's
 * turn on the engine's chain: in a large group, all other chats would stand still meanwhile.
 */
export async function findReachable(
  directory: DeviceDirectory,
  userIds: readonly string[],
  refresh: readonly string[],
): Promise<string[]> {
  /** A member who cannot get keys must not silence the group. */
  async function isReachable(userId: string): Promise<boolean> {
    try {
      await directory.devicesOf(userId, { force: refresh.includes(userId) });
      return true;
    } catch (error) {
      const code = httpErrorCode(error);
      if (code !== ApiErrorCode.E2eePeerNotEnabled && code !== ApiErrorCode.ContactNotFound) throw error;
      console.warn(`[chat] участнику ${userId} room key не выдан — пропускаю`);
      return false;
    }
  }

  const reachable: string[] = [];
  for (const some of chunks([...new Set(userIds)], LISTS_AT_A_TIME)) {
    const answers = await Promise.all(some.map(isReachable));
    reachable.push(...some.filter((_, index) => answers[index]));
  }
  return reachable;
}

/** The device lists of the members must be known. */
export async function encryptGroupMessage(
  task: Task,
  conversationId: string,
  memberIds: readonly string[],
  plaintext: string,
  reshare: readonly string[] = [],
): Promise<GroupEncryptResult> {
  const { storage } = task.keyring;
  const pickleKey = await task.keyring.unlock();
  const senderKey = await task.keyring.identityKey();
  const record =
    (await readOutbound(storage, conversationId)) ?? (await startSession(task, conversationId, senderKey));
  const { sessionId } = record;

  const targets = await targetsOf(task.directory, memberIds, await thisDevice(task), []);
  const holders = record.sharedWith.filter((address) => !reshare.includes(address));
  const sharedWith = await confirmedHolders(task, holders, targets);
  const lacking = targets.filter((target) => !sharedWith.has(addressOf(target)));

  let roomKeys: DeviceCiphertext[] = [];
  if (lacking.length > 0) {
    // The key is exported before the message advances the session, or it would not open this message.
    const { sessionKey } = exportGroupSessionKey(pickleKey, record.pickle);
    const envelope = encodeRoomKeyEnvelope(conversationId, sessionId, sessionKey);
    roomKeys = await encryptForDevicesLocked(task, lacking, envelope);
  }

  const { sessionPickle, body, messageIndex } = encryptWithGroupSession(pickleKey, record.pickle, plaintext);
  await writeOutbound(storage, conversationId, {
    ...record,
    pickle: sessionPickle,
    sharedWith: [...sharedWith],
  });
  const payload: MegolmPayload = { algorithm: MEGOLM_ALGORITHM, senderKey, sessionId, body };
  return { payload: JSON.stringify(payload), sessionId, messageIndex, roomKeys };
}

export async function markRoomKeysShared(
  { keyring: { storage } }: Task,
  conversationId: string,
  sessionId: string,
  addresses: readonly string[],
): Promise<void> {
  const record = await readOutbound(storage, conversationId);
  if (record?.sessionId !== sessionId) return;
  const sharedWith = [...new Set([...record.sharedWith, ...addresses])];
  await writeOutbound(storage, conversationId, { ...record, sharedWith });
}

export async function exportCurrentGroupKey({ keyring }: Task, conversationId: string): Promise<RoomKey> {
  const record = await readOutbound(keyring.storage, conversationId);
  if (!record) throw new E2eeError("NO_OUTBOUND_GROUP_SESSION", "e2ee: групповая сессия не создана");
  return exportGroupSessionKey(await keyring.unlock(), record.pickle);
}

export function resetGroupSession({ keyring }: Task, conversationId: string): Promise<void> {
  return keyring.storage.remove([groupOutKeyOf(conversationId)]);
}

/** Stores an inbound copy, with which this device reads its own messages and answers key requests. */
async function startSession(
  { keyring }: Task,
  conversationId: string,
  senderKey: string,
): Promise<GroupOutboundRecord> {
  const pickleKey = await keyring.unlock();
  const { sessionPickle, sessionId, sessionKey } = createOutboundGroupSession(pickleKey);
  const inbound = createInboundGroupSession(pickleKey, sessionKey);
  await keyring.inboundSessions.write(
    groupInKeyOf(conversationId, senderKey, sessionId),
    inbound.sessionPickle,
  );
  return { pickle: sessionPickle, sessionId, sharedWith: [], v: GROUP_OUTBOUND_VERSION };
}

/** A device that has changed its identity since it got the key has lost the key with it. */
async function confirmedHolders(
  { keyring }: Task,
  holders: readonly string[],
  targets: readonly DeviceTarget[],
): Promise<Set<string>> {
  const confirmed = new Set(holders);
  const claimed = targets.filter((target) => confirmed.has(addressOf(target)));
  const records = await readSessionRecords(keyring.storage, claimed);
  for (const [index, target] of claimed.entries()) {
    if (records[index]?.k === target.identityKey) continue;
    const address = addressOf(target);
    console.warn(`[e2ee] room key числится розданным ${address}, но парной сессии нет — раздаю заново`);
    confirmed.delete(address);
  }
  return confirmed;
}
