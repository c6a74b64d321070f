/*
 * Keeps the public encryption keys of devices and hands them to those who want to write to them. A
 * device publishes its identity keys first, may then add one-time keys, and can drop everything
 * again. Others ask for a user's listed devices and claim key bundles for the devices they name.
 * The published record on the device is the state that these steps share.
 */
import { MAX_DEVICES_PER_CLAIM } from "../../src/wire/constants";
import type { E2eeMethods } from "../../src/wire/e2ee";
import { resolveUser } from "../accounts/accounts";
import { id, inputUser, list, nothing, object, where } from "../core/checks";
import { countTry } from "../core/flood";
import { refuse } from "../core/refusal";
import { belongsToAnother, setKeys } from "../messaging/identityKeys";
import {
  addOneTimeKeys,
  announceKeys,
  claimKeys,
  isListed,
  isSelfSigned,
  listedDevices,
  mayEncryptFor,
} from "../messaging/keys";
import { isAdmitted } from "../sessions/devices";
import type { Service } from "./method";

/** The encryption library reads only unpadded Base64, and fails on a key of another length. */
const publicKey = where(id, (value) => /^[A-Za-z0-9+/]{43}$/.test(value));
/**
 * At 6 bits a character, 86 characters hold 516 bits, enough for 64 bytes (512 bits). The padded
 * form ends in two equals signs and does not match.
 */
const signature = where(id, (value) => /^[A-Za-z0-9+/]{86}$/.test(value));
const oneTimeKeys = list(object({ keyId: id, key: publicKey }));

export const e2eeMethods: Service<keyof E2eeMethods> = {
  "e2ee.getStatus": {
    verb: "GET",
    access: "pending",
    input: nothing,
    // A device that has published nothing gets false, no identity key and a count of 0.
    run: ({ device: { published } }) => ({
      enabled: published !== undefined,
      identityKey: published?.keys.identityKey,
      oneTimeKeysLeft: published?.oneTimeKeys.size ?? 0,
    }),
  },
  // A phone that waits has its keys here before it is let in, so that it misses nothing from then on.
  "e2ee.publishKeys": {
    verb: "POST",
    access: "pending",
    input: object({
      identityKey: publicKey,
      signingKey: publicKey,
      signedPrekey: publicKey,
      signedPrekeySignature: signature,
      oneTimeKeys,
    }),
    // The record starts with empty collections, so one-time keys from an earlier publication are
    // not carried over. It is filled on the side and reaches setKeys only after the checks, so a
    // refused request leaves the earlier keys in place.
    run({ backend, account, device }, { oneTimeKeys, ...keys }) {
      const published = { keys, oneTimeKeys: new Map(), heldSessions: new Set<string>() };
      if (!isSelfSigned(keys) || belongsToAnother(backend, device, published)) refuse("INPUT_INVALID");
      // A thief's phone that waits must not use up the owner's tries, nor a stolen tablet those of the phone that replaces it.
      const isToldOf = isAdmitted(device) || isListed(device);
      // An admitted or listed device counts under the account, say "a1"; any other counts on its
      // own, as "a1:d7".
      countTry(backend, "keys", isToldOf ? account.id : `${account.id}:${device.id}`);
      addOneTimeKeys(published, oneTimeKeys);
      setKeys(backend, device, published);
      // Asked anew and not taken from isToldOf, because setKeys has run in between.
      if (isListed(device)) announceKeys(backend, account);
      return {};
    },
  },
  "e2ee.uploadOneTimeKeys": {
    verb: "POST",
    input: object({ oneTimeKeys }),
    run({ device }, input) {
      // One-time keys belong to a published record, so a device without one is refused.
      addOneTimeKeys(device.published ?? refuse("E2EE_NOT_ENABLED"), input.oneTimeKeys);
      return {};
    },
  },
  "e2ee.dropKeys": {
    verb: "POST",
    input: nothing,
    run({ backend, device }) {
      // Leaving out the third argument is what drops the keys.
      setKeys(backend, device);
      return {};
    },
  },
  "e2ee.getDevices": {
    verb: "POST",
    input: object({ userId: inputUser }),
    run(caller, { userId }) {
      const user = resolveUser(caller, userId);
      // Stands before the list is built, so a caller who may not encrypt for this user learns
      // nothing of the devices.
      if (!mayEncryptFor(caller, user.id)) refuse("CONTACT_NOT_FOUND");
      const devices = listedDevices(user).map((device) => ({
        deviceId: device.id,
        identityKey: device.published.keys.identityKey,
      }));
      return { devices };
    },
  },
  "e2ee.claimKeys": {
    verb: "POST",
    input: object({ devices: list(object({ userId: id, deviceId: id }), MAX_DEVICES_PER_CLAIM) }),
    run: (caller, { devices }) => ({ bundles: claimKeys(caller, devices) }),
  },
};
