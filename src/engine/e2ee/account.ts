import type { E2eeStatus } from "../../wire/e2ee";
import {
  createAccount,
  generatePublishMaterial,
  markKeysAsPublished,
  unpublishedOneTimeKeys,
} from "./olm/accountSteps";
import { ACCOUNT_KEY, type E2eeStorage, IDENTITY_KEY, ownerKeyOf } from "./store/storage";
import type { Task } from "./task";

export const ONE_TIME_KEYS_AT_ACTIVATION = 50;

/** This is half of what libolm can hold, which leaves room for keys that are claimed but not used yet. */
export const ONE_TIME_KEYS_TARGET = 50;

export async function activateThisDevice({ keyring, directory, api, env }: Task): Promise<void> {
  const pickleKey = await keyring.unlock();
  const { accountPickle: blank, identityKey, signingKey } = createAccount(pickleKey);
  const { accountPickle, ...prekeys } = generatePublishMaterial(
    pickleKey,
    blank,
    ONE_TIME_KEYS_AT_ACTIVATION,
  );
  await api.publishKeys({ identityKey, signingKey, ...prekeys });

  // The new identity is stored last. If the app dies before that, the next start sees a mismatch with the
  // server and repairs it. Old sessions left beside a new identity would go unnoticed, and no peer could read
  // what they encrypt.
  await keyring.clearSessions();
  await keyring.storage.setAll([
    [ACCOUNT_KEY, accountPickle],
    [IDENTITY_KEY, identityKey],
    [ownerKeyOf(identityKey), env.myUserId()],
  ]);

  try {
    await directory.devicesOf(env.myUserId(), { force: true });
  } catch (error) {
    console.warn("[e2ee] список своих устройств не обновлён:", error);
  }
}

/** What is wrong with the local keys of a device that the server counts as active, in words for the log. */
export async function localKeyFault(storage: E2eeStorage, status: E2eeStatus): Promise<string | undefined> {
  const [account, identityKey] = await storage.getAll([ACCOUNT_KEY, IDENTITY_KEY]);
  if (!account) return "отсутствуют";
  const matches = identityKey && (!status.identityKey || status.identityKey === identityKey);
  return matches ? undefined : "не совпадают с серверным бандлом";
}

export async function topUpOneTimeKeysIfNeeded({ keyring, api }: Task, status: E2eeStatus): Promise<void> {
  const missing = ONE_TIME_KEYS_TARGET - status.oneTimeKeysLeft;
  if (!status.enabled || missing <= 0) return;
  const account = await keyring.storage.get(ACCOUNT_KEY);
  if (!account) return;

  // The keys are stored before they are uploaded: when the answer is lost or the app dies, the server may be
  // handing them out already, and a message for a forgotten key can never be read. Until it has answered, the next
  // attempt uploads the same ones.
  const pickleKey = await keyring.unlock();
  const { accountPickle, oneTimeKeys } = unpublishedOneTimeKeys(pickleKey, account, missing);
  await keyring.storage.set(ACCOUNT_KEY, accountPickle);
  await api.uploadOneTimeKeys(oneTimeKeys);
  await keyring.storage.set(ACCOUNT_KEY, markKeysAsPublished(pickleKey, accountPickle));
}
