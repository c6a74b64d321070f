/*
 * Checks that an identity key stays with the account that published it, through every spelling, a
 * restart, and the change or loss of the key. Most tests let alice publish the key "hers" and then
 * let mallory `claim` it over the wire. The bigint arithmetic builds other keys that open the same
 * messages, which a mere comparison of text would miss. The last test calls `enterIdentityKeys`
 * directly on a state made by hand.
 */
import { beforeEach, describe, expect, it } from "vitest";
import {
  addTablet,
  backendPerTest,
  keyNamed,
  type Person,
  refusalOf,
  signedKeys,
  signIn,
  signUp,
  switchIdSeenBy,
} from "../../tests/support/wireClient";
import { DAY_MS } from "../core/time";
import type { Account, Device } from "../state/account";
import { emptyState } from "../state/state";
import { enterIdentityKeys } from "./identityKeys";

const backend = backendPerTest({ guards: { keyPublicationsPerHour: 3 } });
let alice: Person;
let mallory: Person;

beforeEach(async () => {
  [alice, mallory] = await Promise.all([signUp(backend, "alice"), signUp(backend, "mallory")]);
  await alice.publishKeys("hers");
});

/**
 * The signature in a bundle covers only the prekey, so it stays valid when the identity key is
 * replaced. A refusal is therefore about whose key it is, or how often keys are published.
 */
const claim = ({ call }: Person, identityKey = keyNamed("hers")) =>
  refusalOf(call("e2ee.publishKeys", { ...signedKeys("mine"), identityKey }));

/**
 * The prime of Curve25519, over which the coordinates of its keys are counted.
 */
const FIELD = 2n ** 255n - 19n;

/**
 * By Fermat, a number to the power of the prime less two is its inverse. With 7 as the prime, 3 to
 * the 5th is 243, which leaves 5, and 3 times 5 leaves 1. The loop squares `base` for each bit of
 * the exponent and multiplies it in where the bit is set.
 */
function inverse(number: bigint): bigint {
  let [result, base] = [1n, number % FIELD];
  for (let exponent = FIELD - 2n; exponent > 0n; exponent >>= 1n) {
    if (exponent & 1n) result = (result * base) % FIELD;
    base = (base * base) % FIELD;
  }
  return result;
}

/** The key beside this one by the point of order two. Whoever holds either opens what is encrypted for both. */
function siblingOf(key: string): string {
  // Keys are written with the lowest byte first, so they are turned round to be read as a number,
  // and back again afterwards.
  const bytes = Buffer.from(key, "base64").reverse();
  // Adding the point of order two turns a coordinate into its inverse. The remainder drops the
  // highest bit, which the curve ignores.
  const number = inverse(BigInt(`0x${bytes.toString("hex")}`) % 2n ** 255n);
  const sibling = Buffer.from(number.toString(16).padStart(64, "0"), "hex").reverse();
  return sibling.toString("base64").slice(0, 43);
}

/** Base64 has four ways to write the last character, and the curve takes no notice of the highest bit. */
function spellingsOf(key: string): string[] {
  const alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  const bytes = Buffer.from(key, "base64");
  // 43 characters hold 258 bits and a key has 256, so the last two are spare. The encoder leaves
  // them zero, and `last` is thus a multiple of four: "A" gives A, B, C and D.
  return [0, 0x80].flatMap((highestBit) => {
    bytes[31] = (bytes[31]! & 0x7f) | highestBit;
    const text = bytes.toString("base64").slice(0, 43);
    const last = alphabet.indexOf(text.at(-1)!);
    return [0, 1, 2, 3].map((spare) => text.slice(0, -1) + alphabet[last + spare]);
  });
}

it("refuses another's identity key however it is written, and takes one's own again", async () => {
  const keys = [keyNamed("hers"), siblingOf(keyNamed("hers"))];
  const spellings = [...new Set(keys.flatMap(spellingsOf))];
  // Two keys, two values of the highest bit and four last characters make 16, all different.
  expect(spellings).toHaveLength(16);
  const answers = await Promise.all(spellings.map((spelling) => claim(mallory, spelling)));
  expect(new Set(answers)).toEqual(new Set(["INPUT_INVALID"]));
  expect(await claim(alice)).toBe("ok");
  expect(await claim(await addTablet(backend, alice))).toBe("ok");
});

it.each<[string, () => Promise<unknown>]>([
  ["a restart", () => backend.restart()],
  ["its owner has made a new one", () => alice.publishKeys("new")],
  ["its owner has dropped it", () => alice.call("e2ee.dropKeys")],
  ["its owner has signed out", () => alice.call("auth.logOut")],
])("still refuses it after %s, for three months", async (_, happen) => {
  await happen();
  expect(await claim(mallory)).toBe("INPUT_INVALID");
});

it("lets go of a former key once nothing that was encrypted with it can be on its way", async () => {
  await alice.publishKeys("new");
  // The former key was kept only for the life of a sign-in, while the one in use has no end.
  // Mallory's own sign-in has run out by now too, hence the new one.
  await backend.shiftClock(91 * DAY_MS);
  const later = await signIn(backend, "mallory", mallory.deviceId);
  expect([await claim(later), await claim(later, keyNamed("new"))]).toEqual(["ok", "INPUT_INVALID"]);
});

it("takes new keys of an account only so often, whichever device brings them, and not at another's cost", async () => {
  const tablet = await addTablet(backend, alice);
  // Alice already published once in the setup. Two more make the three allowed in an hour, and the
  // next is refused although the tablet brings it.
  const answers = [await claim(alice), await claim(tablet, keyNamed("second")), await claim(tablet)];
  expect(answers).toEqual(["ok", "ok", "FLOOD_WAIT"]);
  expect(await claim(mallory, keyNamed("mine"))).toBe("ok");

  const next = await signIn(backend, "alice", "new phone");
  // The account is at its limit, yet a new phone that is still waiting may publish.
  expect(await claim(next, keyNamed("third"))).toBe("ok");
  // From now on, others are told of its keys.
  await alice.call("account.getTransferUploadUrl", { switchId: await switchIdSeenBy(next), size: 1 });
  expect(await claim(next, keyNamed("fourth"))).toBe("FLOOD_WAIT");
});

describe("a state from before keys had owners", () => {
  it("loses the keys that two accounts have, and no others", () => {
    const state = emptyState();
    const keyed = (userId: string, id: string, identityKey: string): Device => {
      const keys = { ...signedKeys(""), identityKey };
      const published = { keys, oneTimeKeys: new Map(), heldSessions: new Set<string>() };
      return { id, userId, queue: new Map(), published };
    };
    // The same key written otherwise, so the two accounts must be matched by what the key opens
    // and not by its text.
    const [, spelling = ""] = spellingsOf(keyNamed("hers"));
    const devices = [
      keyed("alice", "phone", keyNamed("hers")),
      keyed("alice", "tablet", keyNamed("tablet")),
      keyed("mallory", "phone", spelling),
    ];
    for (const id of ["alice", "mallory"]) {
      const own = devices.filter(({ userId }) => userId === id);
      state.accounts.set(id, { id, devices: new Map(own.map((device) => [device.id, device])) } as Account);
    }

    const kept = () => devices.map(({ published }) => published !== undefined);
    enterIdentityKeys({ state, now: () => 0 });
    // Alice's phone and mallory's lose the key they share, as nothing tells whose it was. The
    // tablet keeps its own.
    expect(kept()).toEqual([false, true, false]);
    // A second run over the same state must change nothing.
    enterIdentityKeys({ state, now: () => 0 });
    expect(kept()).toEqual([false, true, false]);
  });
});
