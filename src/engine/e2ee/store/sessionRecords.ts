import type { DeviceAddress } from "../../../wire/records";
import { type E2eeStorage, type StoredItem, sessionKeyOf } from "./storage";

/** Enough for both sides to start anew twice while messages are on their way. */
const MAX_OLDER_SESSIONS = 4;

export interface OlmSessionRecord {
  /** The peer's identity key. Under any other key the record is of no use. */
  k: string;
  /** The pickle of the session that was used last, and that we send with. */
  p: string;
  /**
   * Older sessions under the same key. Two devices that write first at the same moment each start one,
   * and each then answers in the other's: without these neither could read the other again.
   */
  o?: string[];
}

export function parseSessionRecord(text: string | null | undefined): OlmSessionRecord | undefined {
  return text ? JSON.parse(text) : undefined;
}

/** In the order of the devices. */
export async function readSessionRecords(storage: E2eeStorage, devices: readonly DeviceAddress[]) {
  const texts = await storage.getAll(devices.map(({ userId, deviceId }) => sessionKeyOf(userId, deviceId)));
  return texts.map(parseSessionRecord);
}

/** The record's sessions with the owner of that key, the last used first. */
export function sessionsWith(identityKey: string, record: OlmSessionRecord | undefined): string[] {
  return record?.k === identityKey ? [record.p, ...(record.o ?? [])] : [];
}

export function sessionItem(key: string, identityKey: string, current: string, older: string[]): StoredItem {
  const record: OlmSessionRecord = { k: identityKey, p: current };
  if (older.length > 0) record.o = older.slice(0, MAX_OLDER_SESSIONS);
  return [key, JSON.stringify(record)];
}
