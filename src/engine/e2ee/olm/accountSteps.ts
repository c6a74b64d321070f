import type { OneTimeKey } from "../../../wire/e2ee";
import { withNew, withUnpickled } from "./objects";
import { getOlm } from "./olmBuild";

export function createAccount(pickleKey: string) {
  return withNew(getOlm().Account, (account) => {
    account.create();
    const keys: { curve25519: string; ed25519: string } = JSON.parse(account.identity_keys());
    return {
      accountPickle: account.pickle(pickleKey),
      identityKey: keys.curve25519,
      signingKey: keys.ed25519,
    };
  });
}

/** The signed prekey is libolm's fallback key: peers use it when the one-time keys have run out. */
export function generatePublishMaterial(pickleKey: string, accountPickle: string, count: number) {
  return withUnpickled(getOlm().Account, pickleKey, accountPickle, (account) => {
    account.generate_fallback_key();
    const [fallback] = listKeys(account.unpublished_fallback_key());
    if (!fallback) throw new Error("olm: запасной ключ не создан");
    account.generate_one_time_keys(count);
    const oneTimeKeys = listKeys(account.one_time_keys());
    account.mark_keys_as_published();
    return {
      accountPickle: account.pickle(pickleKey),
      signedPrekey: fallback.key,
      signedPrekeySignature: account.sign(fallback.key),
      oneTimeKeys,
    };
  });
}

/**
 * Lists the keys that are not marked as published, and makes new ones only when these are fewer than `count`: libolm
 * drops its oldest keys when it has too many, and the server may still be handing those out.
 */
export function unpublishedOneTimeKeys(pickleKey: string, accountPickle: string, count: number) {
  return withUnpickled(getOlm().Account, pickleKey, accountPickle, (account) => {
    const waiting = listKeys(account.one_time_keys()).length;
    if (waiting < count) account.generate_one_time_keys(count - waiting);
    return { accountPickle: account.pickle(pickleKey), oneTimeKeys: listKeys(account.one_time_keys()) };
  });
}

export function markKeysAsPublished(pickleKey: string, accountPickle: string): string {
  return withUnpickled(getOlm().Account, pickleKey, accountPickle, (account) => {
    account.mark_keys_as_published();
    return account.pickle(pickleKey);
  });
}

function listKeys(json: string): OneTimeKey[] {
  const { curve25519 }: { curve25519: Record<string, string> } = JSON.parse(json);
  return Object.entries(curve25519).map(([keyId, key]) => ({ keyId, key }));
}
