import type { DeviceAddress } from "../../../wire/records";
import {
  ACCOUNT_KEY,
  type E2eeStorage,
  RETURNED_KEY,
  SESSION_PREFIX,
  type StoredItem,
  sessionKeyOf,
} from "./storage";

/** Enough for both sides to start anew twice while messages are on their way. */
const MAX_OLDER_SESSIONS = 4;

export interface OlmSessionRecord {
  /** The peer's identity key. Under any other key the record is of no use. */
  k: string;
  /** The pickle of the session that was used last, and that we send with. It is absent when all are retired. */
  p?: string;
  /**
   * Older sessions under the same key. Two devices that write first at the same moment each start one,
   * and each then answers in the other's: without these neither could read the other again.
   */
  o?: string[];
  /** The pickles of the retired sessions. */
  r?: string[];
}

/** Each list begins with the session that was used last. */
export interface PeerSessions {
  inUse: string[];
  /**
   * These are from before this device's last sign-in, or with a device that has gone. Its peer has dropped them, or reads
   * nothing any more, so they only open what was written before that.
   */
  retired: string[];
}

export function parseSessionRecord(text: string | null | undefined): OlmSessionRecord | undefined {
  return text ? JSON.parse(text) : undefined;
}

/** In the order of the devices. */
export async function readSessionRecords(storage: E2eeStorage, devices: readonly DeviceAddress[]) {
  const texts = await storage.getAll(devices.map(({ userId, deviceId }) => sessionKeyOf(userId, deviceId)));
  return texts.map(parseSessionRecord);
}

/** The record's sessions with the owner of that key. */
export function sessionsWith(identityKey: string, record: OlmSessionRecord | undefined): PeerSessions {
  if (record?.k !== identityKey) return { inUse: [], retired: [] };
  const { p, o = [], r = [] } = record;
  return { inUse: p ? [p, ...o] : [], retired: r };
}

/** A message has been read, with which one session moved on to that pickle. Without `continues` it has begun one. */
export function afterReading(
  { inUse, retired }: PeerSessions,
  pickle: string,
  hasReturned: boolean,
  continues?: string,
): PeerSessions {
  const moveOn = (pickles: string[]) => [pickle, ...pickles.filter((other) => other !== continues)];
  // The first message of a session can be late too. So after a return, our own or that of a device that had gone, we are
  // the first to begin a new one.
  const isLate = inUse.length === 0 && (hasReturned || retired.length > 0);
  const isRetired = continues ? retired.includes(continues) : isLate;
  return isRetired ? { inUse, retired: moveOn(retired) } : { inUse: moveOn(inUse), retired };
}

export function sessionItem(key: string, identityKey: string, { inUse, retired }: PeerSessions): StoredItem {
  const [current, ...older] = inUse;
  const record: OlmSessionRecord = { k: identityKey, p: current };
  if (older.length > 0) record.o = older.slice(0, MAX_OLDER_SESSIONS);
  if (retired.length > 0) record.r = retired.slice(0, MAX_OLDER_SESSIONS);
  return [key, JSON.stringify(record)];
}

export function retiredItem(key: string, record: OlmSessionRecord): StoredItem {
  const { inUse, retired } = sessionsWith(record.k, record);
  return sessionItem(key, record.k, { inUse: [], retired: [...inUse, ...retired] });
}

/** From now on we write to everybody in new sessions. */
export async function retireSessions(storage: E2eeStorage): Promise<void> {
  if (!(await storage.get(ACCOUNT_KEY))) return;
  const keys = await storage.keysWithPrefix(SESSION_PREFIX);
  const records = (await storage.getAll(keys)).map(parseSessionRecord);
  const items = keys.flatMap((key, index) => {
    const record = records[index];
    return record?.p ? [retiredItem(key, record)] : [];
  });
  await storage.setAll([...items, [RETURNED_KEY, "true"]]);
}
