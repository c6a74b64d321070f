import { type E2eeStorage, GROUP_OUT_PREFIX, groupOutKeyOf } from "./storage";

export const GROUP_OUTBOUND_VERSION = 3;

/** The session that this device sends with in one conversation. */
export interface GroupOutboundRecord {
  pickle: string;
  sessionId: string;
  /** Addresses of the devices that are known to hold its key. */
  sharedWith: string[];
  v: number;
}

export async function readOutbound(
  storage: E2eeStorage,
  conversationId: string,
): Promise<GroupOutboundRecord | undefined> {
  const text = await storage.get(groupOutKeyOf(conversationId));
  if (!text) return undefined;
  const record: GroupOutboundRecord = JSON.parse(text);
  if (record.v === GROUP_OUTBOUND_VERSION) return record;
  console.warn(`[e2ee] groupOut ${conversationId} формата v1 — sharedWith сброшен, ключи раздадутся заново`);
  return { ...record, sharedWith: [], v: GROUP_OUTBOUND_VERSION };
}

export function writeOutbound(storage: E2eeStorage, conversationId: string, record: GroupOutboundRecord) {
  return storage.set(groupOutKeyOf(conversationId), JSON.stringify(record));
}

/** The next message in each group hands its key to these devices again. */
export async function forgetKeyHolders(storage: E2eeStorage, addresses: readonly string[]): Promise<void> {
  for (const key of await storage.keysWithPrefix(GROUP_OUT_PREFIX)) {
    const conversationId = key.slice(GROUP_OUT_PREFIX.length);
    const record = await readOutbound(storage, conversationId);
    if (!record) continue;
    const sharedWith = record.sharedWith.filter((address) => !addresses.includes(address));
    if (sharedWith.length < record.sharedWith.length) {
      await writeOutbound(storage, conversationId, { ...record, sharedWith });
    }
  }
}
