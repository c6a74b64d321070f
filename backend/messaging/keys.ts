import { createPublicKey, verify } from "node:crypto";
import type { DeviceKeys, KeyBundle, OneTimeKey } from "../../src/wire/e2ee";
import type { DeviceAddress } from "../../src/wire/records";
import type { Update } from "../../src/wire/updates";
import { accountOf } from "../accounts/accounts";
import type { Backend, Caller } from "../backend";
import { audienceOf, groupsOf } from "../chats/audience";
import { findDirect } from "../chats/direct";
import { isBlockedBetween } from "../contacts/relations";
import { iso } from "../core/time";
import { findDevice, isAdmitted, liveSession } from "../sessions/devices";
import type { Account, Device, PublishedKeys } from "../state/account";
import { appendUpdate } from "../updates/log";

/** Far more than a device remembers. Without a limit, one could make every claim of its keys slow. */
const MAX_ONE_TIME_KEYS = 500;

export type KeyedDevice = Device & { published: PublishedKeys };

/** Its messages wait in its queue until it is let in. Together with the old phone's history they leave no gap. */
const isExpected = (device: Device) =>
  liveSession(device) !== undefined && device.switchRequest?.isExpected === true;

/** Only listed devices are encrypted to. */
export const isListed = (device: Device | undefined): device is KeyedDevice =>
  device?.published !== undefined && (isAdmitted(device) || isExpected(device));

export const listedDevices = (account: Account): KeyedDevice[] =>
  [...account.devices.values()].filter(isListed);

/**
 * Whether keys may go from one to the other in their direct chat. Former contacts may still have to heal what they wrote
 * to each other, unless one has blocked the other.
 */
export function mayShareKeys({ backend, account }: Caller, userId: string): boolean {
  if (account.contacts.has(userId)) return true;
  const haveWritten = Boolean(findDirect(backend, account.id, userId)?.lastMessageAt);
  return haveWritten && !isBlockedBetween(account, accountOf(backend, userId));
}

/** Whether the caller may know the user's devices and claim their keys. */
export const mayEncryptFor = (caller: Caller, userId: string): boolean =>
  userId === caller.account.id ||
  mayShareKeys(caller, userId) ||
  groupsOf(caller.backend, caller.account).some(({ members }) => members.has(userId));

/** No device starts a session on a bad bundle, and no group message goes out while a member lacks its key. */
export function isSelfSigned({ signingKey, signedPrekey, signedPrekeySignature }: DeviceKeys): boolean {
  const x = Buffer.from(signingKey, "base64").toString("base64url");
  const key = createPublicKey({ key: { kty: "OKP", crv: "Ed25519", x }, format: "jwk" });
  return verify(null, Buffer.from(signedPrekey), key, Buffer.from(signedPrekeySignature, "base64"));
}

export function announceKeys(backend: Backend, account: Account): void {
  const update: Update = { type: "updateE2eeDevicesChanged", userId: account.id, date: iso(backend.now()) };
  for (const listener of audienceOf(backend, account, groupsOf(backend, account)))
    appendUpdate(backend, listener, update);
}

export function addOneTimeKeys({ oneTimeKeys, claimedKeyIds }: PublishedKeys, keys: OneTimeKey[]): void {
  for (const { keyId, key } of keys) if (!claimedKeyIds?.has(keyId)) oneTimeKeys.set(keyId, key);
  keepNewest(oneTimeKeys);
}

function keepNewest(keys: Map<string, string> | Set<string>): void {
  for (const oldest of [...keys.keys()].slice(0, -MAX_ONE_TIME_KEYS)) keys.delete(oldest);
}

function takeOneTimeKey(published: PublishedKeys): KeyBundle["oneTimeKey"] {
  const { oneTimeKeys } = published;
  // The newest: a device that holds too many forgets its oldest.
  const newest = [...oneTimeKeys].at(-1);
  if (!newest) return undefined;
  const [keyId, key] = newest;
  oneTimeKeys.delete(keyId);
  published.claimedKeyIds ??= new Set();
  published.claimedKeyIds.add(keyId);
  keepNewest(published.claimedKeyIds);
  return { key };
}

export function claimKeys(caller: Caller, addresses: DeviceAddress[]): KeyBundle[] {
  return addresses.flatMap((address) => {
    const device = findDevice(caller.backend, address);
    if (!isListed(device) || !mayEncryptFor(caller, address.userId)) return [];
    return { ...address, ...device.published.keys, oneTimeKey: takeOneTimeKey(device.published) };
  });
}
