/*
 * Encrypts one plaintext separately for each target device and stores the advanced session before
 * going on to the next. Targets come from the device directory; for those without a session in use
 * a key bundle is claimed from the server, and a new session is made from it. `encryptForUsers`
 * and `encryptForDevice` choose the targets, and `encryptForDevicesLocked` encrypts for both. As
 * it reads session records, changes them and writes them back, two runs for the same device must
 * not overlap.
 */
import { chunks } from "../../foundation/lists";
import { MAX_DEVICES_PER_CLAIM } from "../../wire/constants";
import type { KeyBundle } from "../../wire/e2ee";
import { findDevice } from "./deviceDirectory";
import type { E2eeApi } from "./e2eeApi";
import { PeerNotEnabledError } from "./errors";
import { createOutboundAndEncrypt, encryptWithSession } from "./olm/sessionSteps";
import { OLM_ALGORITHM, type OlmPayload } from "./payloads";
import { type OlmSessionRecord, readSessionRecords, sessionItem, sessionsWith } from "./store/sessionRecords";
import { sessionKeyOf } from "./store/storage";
import { addressOf, type DeviceTarget, targetsOf, thisDevice } from "./targets";
import type { Task } from "./task";
import type { DeviceCiphertext, EncryptOptions } from "./types";

export const CLAIM_CHUNK_SIZE = MAX_DEVICES_PER_CLAIM;

export async function encryptForUsers(
  task: Task,
  userIds: readonly string[],
  plaintext: string,
  { refresh = [] }: EncryptOptions = {},
): Promise<DeviceCiphertext[]> {
  const me = task.env.myUserId();
  const self = await thisDevice(task);
  const peers = userIds.filter((userId) => userId !== me);

  let theirs = await targetsOf(task.directory, peers, self, refresh);
  // Cached lists may be out of date, so an empty result is checked with the server once, unless
  // every peer's list has just been refreshed.
  if (theirs.length === 0 && peers.some((peer) => !refresh.includes(peer))) {
    theirs = await targetsOf(task.directory, peers, self, peers);
  }
  // With no peers besides ourselves there is nobody to refuse, and the result holds just our other
  // devices, if there are any.
  if (theirs.length === 0 && peers.length > 0) throw new PeerNotEnabledError();

  const ours = await targetsOf(task.directory, [me], self, refresh);
  return encryptForDevicesLocked(task, [...theirs, ...ours], plaintext);
}

export async function encryptForDevice(
  task: Task,
  userId: string,
  deviceId: string,
  plaintext: string,
  inNewSession = false,
): Promise<DeviceCiphertext | null> {
  const device = await findDevice(task.directory, userId, (listed) => listed.deviceId === deviceId);
  if (!device) return null;
  const target = { userId, deviceId, identityKey: device.identityKey };
  // Claimed here because the next step would claim only for a device without a session. If no
  // bundle comes, a session in use still serves; without one the result is `null`.
  const claimed = inNewSession ? await claimBundles(task.api, [target]) : undefined;
  const [ciphertext] = await encryptForDevicesLocked(task, [target], plaintext, claimed);
  return ciphertext ?? null;
}

/**
 * In the order of the targets. A device that has no session and gets no bundle is left out. The bundles are claimed
 * here, unless the caller has done that; each begins a new session.
 */
export async function encryptForDevicesLocked(
  { keyring, api }: Task,
  targets: readonly DeviceTarget[],
  plaintext: string,
  claimed?: ReadonlyMap<string, KeyBundle>,
): Promise<DeviceCiphertext[]> {
  if (targets.length === 0) return [];
  const pickleKey = await keyring.unlock();
  const senderKey = await keyring.identityKey();
  // Read once for all targets: `records[index]` belongs to `targets[index]`, and no device may
  // occur twice.
  const records = await readSessionRecords(keyring.storage, targets);
  const bundles = claimed ?? (await claimBundles(api, strangersAmong(targets, records)));
  let accountPickle: string | undefined;

  async function encryptFor(target: DeviceTarget, record: OlmSessionRecord | undefined) {
    const bundle = bundles.get(addressOf(target));
    const { inUse, retired } = sessionsWith(target.identityKey, record);
    const [current, ...older] = inUse;
    // A bundle takes precedence over a session in use, as it is there only when a new session is
    // wanted.
    if (current && !bundle) {
      const encrypted = encryptWithSession(pickleKey, current, plaintext);
      return { identityKey: target.identityKey, older, retired, ...encrypted };
    }
    if (!bundle) return undefined;
    // Loaded for the first new session and used again for the others.
    accountPickle ??= await keyring.accountPickle();
    // The bundle is fresher than the directory, and may name a key that we have already heard from.
    const known = sessionsWith(bundle.identityKey, record);
    const encrypted = createOutboundAndEncrypt(pickleKey, accountPickle, bundle, plaintext);
    return { identityKey: bundle.identityKey, older: known.inUse, retired: known.retired, ...encrypted };
  }

  const ciphertexts: DeviceCiphertext[] = [];
  for (const [index, target] of targets.entries()) {
    const encrypted = await encryptFor(target, records[index]);
    if (!encrypted) {
      console.warn(`[e2ee] бандл устройства ${addressOf(target)} не выдан — пропускаю`);
      continue;
    }
    const { userId, deviceId } = target;
    const { identityKey, sessionPickle, older, retired, type, body } = encrypted;
    // The session just used goes first, ahead of the older ones. With `[s1, s2]` in use, writing
    // in s1 stores its new state and then s2, while a new session s3 stores `[s3, s1, s2]`.
    const sessions = { inUse: [sessionPickle, ...older], retired };
    // Stored before the ciphertext is returned: if this write fails, nothing goes out that was
    // encrypted in a session state which would be used again.
    await keyring.storage.set(...sessionItem(sessionKeyOf(userId, deviceId), identityKey, sessions));
    const payload: OlmPayload = { algorithm: OLM_ALGORITHM, senderKey, msgType: type, body };
    ciphertexts.push({ userId, deviceId, identityKey, encryptedPayload: JSON.stringify(payload) });
  }
  return ciphertexts;
}

/** The devices with which no session is in use. The records are theirs, in the same order. */
export const strangersAmong = (
  targets: readonly DeviceTarget[],
  records: readonly (OlmSessionRecord | undefined)[],
) => targets.filter(({ identityKey }, index) => sessionsWith(identityKey, records[index]).inUse.length === 0);

/** By device address. */
export async function claimBundles(
  api: E2eeApi,
  targets: readonly DeviceTarget[],
): Promise<Map<string, KeyBundle>> {
  const bundles = new Map<string, KeyBundle>();
  for (const chunk of chunks(targets, CLAIM_CHUNK_SIZE)) {
    const { data } = await api.claimKeys(chunk.map(({ userId, deviceId }) => ({ userId, deviceId })));
    // A device that got no bundle is just missing from the map.
    for (const bundle of data.bundles) bundles.set(addressOf(bundle), bundle);
  }
  return bundles;
}
