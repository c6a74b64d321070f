import { createPrivateKey, createPublicKey, diffieHellman } from "node:crypto";
import { SIGN_IN_LIFE_MS } from "../../src/wire/constants";
import type { Backend } from "../backend";
import { findUnexpired } from "../core/time";
import type { Device, PublishedKeys } from "../state/account";

// An identity key belongs to one account. Whoever could publish another's would be sent what only that person can open, and
// could pass it on to them: their phone would then take its true sender for a forger.

const WHILE_IN_USE = Number.POSITIVE_INFINITY;

const NOBODY = "";

/** This is no secret: it only has to be the same for all keys, and after a restart. */
const PROBE = createPrivateKey({
  key: Buffer.from(`302e020100300506032b656e04220420${"00".repeat(32)}`, "hex"),
  format: "der",
  type: "pkcs8",
});

/** A key that shares the same secret, nothing, with everybody. */
const WORTHLESS = "";

/**
 * A device opens also what was encrypted for a sibling of its key: one that is written otherwise, or lies a point of small
 * order beside it. All of them share the same secret with the probe, and no other key does.
 */
function secretWith({ keys }: PublishedKeys): string {
  const x = Buffer.from(keys.identityKey, "base64").toString("base64url");
  const publicKey = createPublicKey({ key: { kty: "OKP", crv: "X25519", x }, format: "jwk" });
  try {
    return diffieHellman({ privateKey: PROBE, publicKey }).toString("base64");
  } catch {
    return WORTHLESS;
  }
}

export function belongsToAnother({ state, now }: Backend, { userId }: Device, keys: PublishedKeys): boolean {
  const holder = findUnexpired(state.identityKeys, secretWith(keys), now());
  return holder !== undefined && holder.userId !== userId;
}

/**
 * A device gets, changes and loses its keys in no other way. What was encrypted with a former key may still wait for a device
 * that is off.
 */
export function setKeys({ state, now }: Backend, device: Device, published?: PublishedKeys): void {
  const { userId, published: former } = device;
  if (former) state.identityKeys.set(secretWith(former), { userId, expiresAt: now() + SIGN_IN_LIFE_MS });
  if (published) state.identityKeys.set(secretWith(published), { userId, expiresAt: WHILE_IN_USE });
  device.published = published;
}

/**
 * Enters the keys that were published while nobody asked whose they were. One that two accounts have is taken from both, and
 * their devices then make new ones.
 */
export function enterIdentityKeys({ state, now }: Pick<Backend, "state" | "now">): void {
  const devices = [...state.accounts.values()].flatMap((account) => [...account.devices.values()]);
  const keyed = devices.flatMap((device) =>
    device.published ? { device, userId: device.userId, key: secretWith(device.published) } : [],
  );
  for (const { userId, key } of keyed) {
    const holder = state.identityKeys.get(key);
    if (!holder) state.identityKeys.set(key, { userId, expiresAt: WHILE_IN_USE });
    else if (holder.userId !== userId)
      state.identityKeys.set(key, { userId: NOBODY, expiresAt: now() + SIGN_IN_LIFE_MS });
  }
  for (const { device, userId, key } of keyed)
    if (state.identityKeys.get(key)?.userId !== userId) device.published = undefined;
}
