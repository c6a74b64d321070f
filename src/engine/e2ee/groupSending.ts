import { encodeRoomKeyEnvelope } from "../../content/envelope/encode";
import { strangersAmong } from "./deviceEncryption";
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
import type { GroupEncryptResult, RoomKey } from "./types";

/** What has to be sent before the next message, so that every device can read it. */
interface RoomKeyPlan {
  sessionId: string;
  /** The envelope with the session's key. It is empty when no device lacks that. */
  envelope: string;
  lacking: DeviceTarget[];
  /** Those of them with which there is no olm session yet. */
  strangers: DeviceTarget[];
  /** The devices that count as holders no more. */
  formerHolders: ReadonlySet<string>;
}

/** The device lists of the users must be known. */
export async function planRoomKeys(
  task: Task,
  conversationId: string,
  userIds: readonly string[],
  reshare: readonly string[],
): Promise<RoomKeyPlan> {
  const { keyring, directory } = task;
  const record =
    (await readOutbound(keyring.storage, conversationId)) ?? (await startSession(task, conversationId));
  const targets = await targetsOf(directory, userIds, await thisDevice(task), []);
  const holders = record.sharedWith.filter((address) => !reshare.includes(address));
  const confirmed = await confirmedHolders(task, holders, targets);
  const lacking = targets.filter((target) => !confirmed.has(addressOf(target)));
  // The key is exported before the message advances the session, or it would not open this message.
  const { sessionId } = record;
  const exported = lacking.length > 0 && exportGroupSessionKey(await keyring.unlock(), record.pickle);
  return {
    sessionId,
    envelope: exported ? encodeRoomKeyEnvelope(conversationId, sessionId, exported.sessionKey) : "",
    lacking,
    strangers: strangersAmong(lacking, await readSessionRecords(keyring.storage, lacking)),
    formerHolders: new Set(record.sharedWith.filter((address) => !confirmed.has(address))),
  };
}

/** Completes with nothing when the session has been dropped since the plan was made. */
export async function encryptInSession(
  { keyring }: Task,
  conversationId: string,
  { sessionId, formerHolders }: RoomKeyPlan,
  plaintext: string,
): Promise<Omit<GroupEncryptResult, "roomKeys"> | undefined> {
  const record = await readOutbound(keyring.storage, conversationId);
  if (record?.sessionId !== sessionId) return undefined;
  const senderKey = await keyring.identityKey();
  const { sessionPickle, body, messageIndex } = encryptWithGroupSession(
    await keyring.unlock(),
    record.pickle,
    plaintext,
  );
  const sharedWith = record.sharedWith.filter((address) => !formerHolders.has(address));
  await writeOutbound(keyring.storage, conversationId, { ...record, pickle: sessionPickle, sharedWith });
  const payload: MegolmPayload = { algorithm: MEGOLM_ALGORITHM, senderKey, sessionId, body };
  return { payload: JSON.stringify(payload), sessionId, messageIndex };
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
async function startSession({ keyring }: Task, conversationId: string): Promise<GroupOutboundRecord> {
  const senderKey = await keyring.identityKey();
  const pickleKey = await keyring.unlock();
  const { sessionPickle, sessionId, sessionKey } = createOutboundGroupSession(pickleKey);
  const inbound = createInboundGroupSession(pickleKey, sessionKey);
  await keyring.inboundSessions.write(
    groupInKeyOf(conversationId, senderKey, sessionId),
    inbound.sessionPickle,
  );
  const record = { pickle: sessionPickle, sessionId, sharedWith: [], v: GROUP_OUTBOUND_VERSION };
  await writeOutbound(keyring.storage, conversationId, record);
  return record;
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
