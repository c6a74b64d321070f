/*
 * Builds the encryption engine by binding the separate key operations to one queue, one keyring
 * and one device directory. An operation wrapped by onChain waits for its turn and then receives a
 * Task with the keyring of the active account. Simple lookups, such as the status or the cached
 * devices, go past the queue. Operations made of several queued steps stay outside it themselves
 * and let each step take its own turn.
 */
import { frankEnvelope, openFranking } from "../../content/franking/franking";
import { createSerialQueue } from "../../platform/serialQueue";
import { currentStay } from "../../session/account/stay";
import { activateThisDevice, localKeyFault, topUpOneTimeKeysIfNeeded } from "./account";
import type { SmallCrypto } from "./crypto/nativeCrypto";
import { decryptAhead, decryptFrom } from "./deviceDecryption";
import { createDeviceDirectory, findDevice } from "./deviceDirectory";
import { encryptForDevice, encryptForDevicesLocked, encryptForUsers } from "./deviceEncryption";
import { resetDevicesOf } from "./deviceReset";
import type { E2eeApi } from "./e2eeApi";
import { createGroupEncryption } from "./groupEncryption";
import { checkKeyOwner, decryptGroupWithIndex, exportGroupKeyAt, handleRoomKey } from "./groupReceiving";
import {
  encryptInSession,
  exportCurrentGroupKey,
  markRoomKeysShared,
  planRoomKeys,
  resetGroupSession,
} from "./groupSending";
import { freeHeldSessions } from "./olm/heldSessions";
import { createKeyring, type Keyring } from "./store/keyring";
import { retireSessions } from "./store/sessionRecords";
import { ACCOUNT_KEY, type E2eeStorage } from "./store/storage";
import type { E2eeVault } from "./store/vault";
import type { E2eeEnv, Task } from "./task";
import type { E2ee } from "./types";

export interface E2eeDeps {
  env: E2eeEnv;
  storageFor(scope: string): E2eeStorage;
  vaultFor(scope: string): E2eeVault;
  api: E2eeApi;
  crypto: SmallCrypto;
}

/**
 * The engine belongs to no account: each operation works on the one that is signed in. If that user leaves before its
 * turn, it fails.
 */
export function createE2ee({ env, storageFor, vaultFor, api, crypto }: E2eeDeps): E2ee {
  // One queue serves all accounts, so two operations cannot change the same stored keys at once. A
  // queued operation must not await another queued one, as it would wait for a turn that comes
  // only after its own end.
  const chain = createSerialQueue();
  /** Only the account that was used last has its keys in memory. */
  let held: { scope: string; keyring: Keyring } | undefined;
  // The directory gets the function and not a storage, so it can follow a change of account.
  const directory = createDeviceDirectory({
    storage: activeStorage,
    getDevices: (userId) => api.getDevices(userId),
  });

  async function activeStorage() {
    const scope = await env.scope();
    // Scope and storage come from a single reading, so the pair cannot belong to two accounts.
    return { scope, storage: storageFor(scope) };
  }

  const newKeyring = (scope: string) => createKeyring(storageFor(scope), vaultFor(scope), crypto);

  function keyringOf(scope: string): Keyring {
    // Switching from one account to another and back builds a new keyring each time, and the
    // earlier one is no longer held here.
    if (held?.scope !== scope) held = { scope, keyring: newKeyring(scope) };
    return held.keyring;
  }

  function onChain<Args extends unknown[], Result>(run: (task: Task, ...args: Args) => Promise<Result>) {
    return (...args: Args) => {
      // The stay is taken when the operation is called, not when its turn comes. Otherwise a call
      // queued by one user could run with the keys of the next.
      const inStay = currentStay().guard({ run });
      return chain(async () =>
        inStay.run({ keyring: keyringOf(await env.scope()), directory, api, env }, ...args),
      );
    };
  }

  const engine: E2ee = {
    frankEnvelope: (envelope, secret) => frankEnvelope(crypto, envelope, secret),
    openFranking: (plaintext, commitment) => openFranking(crypto, plaintext, commitment),

    hasLocalAccount: async () => (await (await activeStorage()).storage.get(ACCOUNT_KEY)) !== null,
    fetchStatus: async () => (await api.getStatus()).data,
    activateThisDevice: onChain(activateThisDevice),
    // Not wrapped in onChain, because it awaits activateThisDevice, which needs a turn of its own.
    // Returns true only after that activation has succeeded; a failure is passed on to the caller.
    async repairMissingLocalKeys(status) {
      if (!status.enabled) return false;
      const fault = await localKeyFault((await activeStorage()).storage, status);
      if (!fault) return false;
      console.warn(
        `[e2ee] рассинхрон: сервер считает устройство активным, а локальные ключи ${fault} — переактивирую`,
      );
      await engine.activateThisDevice();
      return true;
    },
    topUpOneTimeKeysIfNeeded: onChain(topUpOneTimeKeysIfNeeded),

    encryptForUsers: onChain(encryptForUsers),
    encryptTo: (userId, plaintext, options) => engine.encryptForUsers([userId], plaintext, options),
    encryptForDevice: onChain(encryptForDevice),
    async deviceOfIdentity(userId, identityKey) {
      const device = await findDevice(directory, userId, (listed) => listed.identityKey === identityKey);
      return device?.deviceId ?? null;
    },
    clearDecryptJournalEntries: onChain(({ keyring }, envelopeIds) => keyring.journal.clear(envelopeIds)),
    decryptFrom: onChain(decryptFrom),
    decryptAhead: onChain(decryptAhead),
    resetDevicesOf: onChain(resetDevicesOf),
    // Looks only at the cache, so 0 can also mean that this user's devices have not been fetched.
    knownDevicesOf: async (userId) => (await directory.cachedDevicesOf(userId))?.length ?? 0,

    encryptGroupMessage: createGroupEncryption(
      { directory, api, env },
      {
        planRoomKeys: onChain(planRoomKeys),
        encryptForDevices: onChain(encryptForDevicesLocked),
        encryptInSession: onChain(encryptInSession),
      },
    ),
    exportCurrentGroupKey: onChain(exportCurrentGroupKey),
    markRoomKeysShared: onChain(markRoomKeysShared),
    resetGroupSession: onChain(resetGroupSession),
    handleRoomKey: onChain(handleRoomKey),
    exportGroupKeyAt: onChain(exportGroupKeyAt),
    checkKeyOwner: onChain(checkKeyOwner),
    decryptGroupFrom: async (...args) => (await engine.decryptGroupWithIndex(...args)).plaintext,
    decryptGroupWithIndex: onChain(decryptGroupWithIndex),

    // Uses the queue directly, since the named account need not be the active one and no stay has
    // to be guarded. The keyring goes first, so later operations do not start from sessions held
    // in memory.
    retireSessions: (accountId) =>
      chain(async () => {
        if (held?.scope === accountId) held = undefined;
        await retireSessions(storageFor(accountId));
      }),
    wipeLocal: (accountId) =>
      chain(async () => {
        try {
          // A separate keyring does the wiping, so another account's held keyring stays in place.
          await newKeyring(accountId).wipe();
        } finally {
          // The memory is cleared even when the wipe fails. Held sessions and the directory are
          // dropped whichever account was named, and are built again on demand.
          if (held?.scope === accountId) held = undefined;
          freeHeldSessions();
          directory.reset();
        }
      }),

    devicesOf: directory.devicesOf,
    cachedDevicesOf: directory.cachedDevicesOf,
    resetDeviceDirectory: directory.reset,
    // Takes effect at once, without a turn in the queue, and leaves storage alone. A task already
    // running keeps the keyring it was given.
    resetProcessCaches() {
      held = undefined;
      freeHeldSessions();
      directory.reset();
    },
  };
  return engine;
}
