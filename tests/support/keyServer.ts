/*
 * Lets tests carry encrypted messages from device to device by hand. `createKeyServer` owns the
 * map of published keys, and each device that `addDevice` makes reaches it through an api bound to
 * its own ids. The helpers below encrypt on one device and decrypt on another; a payload moves
 * only when it is passed on. For a group, `post` must deliver the room keys before `readPost` can
 * decrypt the text.
 */
import { createE2ee } from "../../src/engine/e2ee/createE2ee";
import { nativeSmallCrypto } from "../../src/engine/e2ee/crypto/nativeCrypto";
import type { E2eeApi, PublishKeysRequest } from "../../src/engine/e2ee/e2eeApi";
import { configureOlm } from "../../src/engine/e2ee/olm/olmBuild";
import { parseMegolmPayload } from "../../src/engine/e2ee/payloads";
import { keyValueStorageFor } from "../../src/engine/e2ee/store/storage";
import { credentialVaultFor } from "../../src/engine/e2ee/store/vault";
import type { DeviceCiphertext, GroupEncryptResult, RoomKey } from "../../src/engine/e2ee/types";
import { olmBuild } from "../../src/platform/olm";
import { uuid } from "../../src/platform/random";

// Several encryption engines in one module graph, with real olm, storage and vault, around a key directory
// in memory. Unlike the backend's, it can be made to lie.

export type KeyServer = ReturnType<typeof createKeyServer>;
export type TestDevice = Awaited<ReturnType<KeyServer["addDevice"]>>;

/**
 * The clone cuts the answer off from the directory, so an engine that alters what it received does
 * not alter what is published.
 */
const answer = async <Data>(data: Data) => ({ status: 200, headers: {}, data: structuredClone(data) });

/** An error as the transport gives it when the server has refused. */
export const refusal = (error: string) =>
  Object.assign(new Error(error), { response: { status: 400, data: { error } } });

export function createKeyServer() {
  configureOlm(olmBuild);
  /** By device id. */
  const published = new Map<string, PublishKeysRequest & { userId: string }>();

  function apiOf(userId: string, deviceId: string): E2eeApi {
    return {
      publishKeys(keys) {
        // Publishing again replaces the whole entry, with any one-time keys left in it, whereas
        // `uploadOneTimeKeys` adds to the stock.
        published.set(deviceId, { ...structuredClone(keys), userId });
        return answer({});
      },
      uploadOneTimeKeys(keys) {
        // For a device without an entry this adds nothing, yet the answer is still a success.
        published.get(deviceId)?.oneTimeKeys.push(...keys);
        return answer({});
      },
      dropKeys() {
        published.delete(deviceId);
        return answer({});
      },
      getStatus() {
        const keys = published.get(deviceId);
        const oneTimeKeysLeft = keys?.oneTimeKeys.length ?? 0;
        return answer({ enabled: keys !== undefined, identityKey: keys?.identityKey, oneTimeKeysLeft });
      },
      getDevices(owner) {
        const owned = [...published].filter(([, keys]) => keys.userId === owner);
        return answer({ devices: owned.map(([id, { identityKey }]) => ({ deviceId: id, identityKey })) });
      },
      claimKeys(devices) {
        const bundles = devices.flatMap((device) => {
          const stock = published.get(device.deviceId);
          // Devices without published keys are left out, so there may be fewer bundles than
          // devices asked for.
          if (!stock) return [];
          const { oneTimeKeys, ...keys } = stock;
          // `pop` takes the key out of the stock, so each is handed out once. When the stock is
          // empty the bundle still comes, with `oneTimeKey` undefined.
          return [{ ...device, ...keys, oneTimeKey: oneTimeKeys.pop() }];
        });
        return answer({ bundles });
      },
    };
  }

  /** An activated device. Its engine calls the very `api` and `storage` objects, so spies on them work. */
  async function addDevice(userId: string, deviceId = `${userId}-phone`) {
    // A new scope on each call, so even a device added again under the same ids starts with a
    // storage of its own.
    const scope = uuid();
    const api = apiOf(userId, deviceId);
    const storage = keyValueStorageFor(scope);
    const env = {
      scope: async (): Promise<string> => scope,
      myUserId: () => userId,
      myDeviceId: async () => deviceId,
    };
    const engine = createE2ee({
      env,
      api,
      // It must be the same object that the device exposes, because `dieAfterWrites` swaps the
      // methods on it.
      storageFor: (account) => (account === scope ? storage : keyValueStorageFor(account)),
      vaultFor: credentialVaultFor,
      crypto: nativeSmallCrypto,
    });
    await engine.activateThisDevice();
    // `addDevice("anna")` gives the device id "anna-phone" and the address "anna:anna-phone", the
    // form in which `post` reports who got a room key.
    return { ...engine, userId, deviceId, address: `${userId}:${deviceId}`, scope, api, storage, env };
  }

  function keysOf({ deviceId }: { deviceId: string }) {
    // This is the live entry and not a copy: a test that changes it changes what the directory
    // tells others from then on.
    const keys = published.get(deviceId);
    if (!keys) throw new Error(`${deviceId} has published nothing`);
    return keys;
  }

  return { addDevice, keysOf, published };
}

export function payloadFor({ deviceId }: TestDevice, ciphertexts: readonly DeviceCiphertext[]): string {
  const ciphertext = ciphertexts.find((candidate) => candidate.deviceId === deviceId);
  if (!ciphertext) throw new Error(`nothing was encrypted for ${deviceId}`);
  return ciphertext.encryptedPayload;
}

export async function write(from: TestDevice, to: TestDevice, text: string): Promise<string> {
  // Encryption is addressed to the user, so the ciphertext for this one device has to be picked
  // out.
  return payloadFor(to, await from.encryptTo(to.userId, text));
}

export function read(reader: TestDevice, from: TestDevice, payload: string, envelopeId?: string) {
  return reader.decryptFrom(from.userId, from.deviceId, payload, envelopeId);
}

/** Writes a direct message and gives what its recipient reads. */
export async function tell(from: TestDevice, to: TestDevice, text: string): Promise<string> {
  return read(to, from, await write(from, to, text));
}

export const GROUP = "group";

/** Encrypts for the group and delivers the room keys that this takes. */
export async function post(from: TestDevice, readers: readonly TestDevice[], text: string) {
  const members = readers.map(({ userId }) => userId);
  const sent = await from.encryptGroupMessage(GROUP, members, text);
  const { senderKey } = parseMegolmPayload(sent.payload);
  // Readers for whom this post brought no room key are skipped; `served` may be empty.
  const served = readers.filter(({ deviceId }) => sent.roomKeys.some((key) => key.deviceId === deviceId));
  for (const reader of served) {
    // The room key travels as JSON inside a direct message, so the reader must be able to decrypt
    // from the sender first.
    const roomKey: RoomKey = JSON.parse(await read(reader, from, payloadFor(reader, sent.roomKeys)));
    await reader.handleRoomKey(GROUP, senderKey, roomKey);
  }
  const addresses = served.map(({ address }) => address);
  // Marked only after every served reader has taken its key. If one of them fails, the error
  // leaves before this line and none is recorded as served.
  if (addresses.length > 0) await from.markRoomKeysShared(GROUP, sent.sessionId, addresses);
  return { ...sent, senderKey };
}

export function readPost(reader: TestDevice, { payload }: GroupEncryptResult): Promise<string> {
  // The sender key and the session id come from the payload itself, so the reader needs the room
  // key of just that session.
  const { senderKey, sessionId, body } = parseMegolmPayload(payload);
  return reader.decryptGroupFrom(GROUP, senderKey, sessionId, body);
}

/** Lets that many writes through and no more. The result restarts the device and tells whether it had died. */
export function dieAfterWrites({ storage, resetProcessCaches }: TestDevice, writes: number): () => boolean {
  // Kept so that the result can put them back.
  const { set, setAll, remove } = storage;
  let left = writes;
  // With `writes` at 2, the counter passes two writes at 2 and 1, then rejects the third at 0 and
  // falls to -1. A `setAll` counts as one write, however many items it holds.
  const whileAlive = (write: () => Promise<void>) =>
    left-- > 0 ? write() : Promise.reject(new Error("died"));
  storage.set = (key, text) => whileAlive(() => set(key, text));
  storage.setAll = (items) => whileAlive(() => setAll(items));
  storage.remove = (keys) => whileAlive(() => remove(keys));
  return () => {
    // Only the methods are put back; what was stored before the death stays, and the device goes
    // on from that.
    Object.assign(storage, { set, setAll, remove });
    resetProcessCaches();
    // Exactly used up leaves 0, which is no death; only a rejected write takes the counter below
    // it.
    return left < 0;
  };
}
