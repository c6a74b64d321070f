/*
 * Tests how a device activates, repairs and tops up its keys, and how several accounts share one
 * device. Each test gets a fresh key server with Anna and Boris on it, then disturbs one thing: a
 * refused or lost request, a removed record, an interrupted write or a changed scope. The outcome
 * is judged by what is stored and, in many cases, by whether a message sent with tell can still be
 * read.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import {
  createKeyServer,
  dieAfterWrites,
  type KeyServer,
  post,
  read,
  readPost,
  refusal,
  type TestDevice,
  tell,
  write,
} from "../../../tests/support/keyServer";
import { StayOverError } from "../../foundation/errors/stayOverError";
import { testPlatform } from "../../platform/testing";
import { beginStay, endStay } from "../../session/account/stay";

let server: KeyServer;
let anna: TestDevice;
let boris: TestDevice;

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  server = createKeyServer();
  anna = await server.addDevice("anna");
  boris = await server.addDevice("boris");
});

afterEach(() => vi.restoreAllMocks());

const repair = async (device: TestDevice) => device.repairMissingLocalKeys(await device.fetchStatus());
const topUp = async (device: TestDevice) => device.topUpOneTimeKeysIfNeeded(await device.fetchStatus());

describe("activation", () => {
  it("does not happen when the user signs out before its turn, since the keys would be the next one's", async () => {
    const publish = vi.spyOn(anna.api, "publishKeys");
    // Not awaited on purpose: the call notes the current stay at once and then queues. The
    // sign-out below therefore happens before its turn, and the guard must reject it.
    const activating = anna.activateThisDevice();
    endStay();
    beginStay("boris");
    await expect(activating).rejects.toThrow(StayOverError);
    expect(publish).not.toHaveBeenCalled();
  });

  it("changes nothing when the server refuses", async () => {
    await tell(anna, boris, "hi");
    const stored = testPlatform.kv.dump();
    vi.spyOn(boris.api, "publishKeys").mockRejectedValue(refusal("E2EE_NOT_PRIMARY"));
    await expect(boris.activateThisDevice()).rejects.toThrow("E2EE_NOT_PRIMARY");
    // This holds because activation awaits publishKeys before it clears sessions or stores the new
    // account.
    expect(testPlatform.kv.dump()).toEqual(stored);
    expect(await tell(anna, boris, "again")).toBe("again");
  });

  it("leaves no session of the old identity, at whichever write the app dies", async () => {
    // Round 0 dies at the first write, round 1 after one write, and so on. The loop ends with the
    // first round in which activation finishes without dying, so each write has been the fatal one
    // once.
    for (let writesBeforeDeath = 0, died = true; died; writesBeforeDeath++) {
      await anna.resetDevicesOf("boris");
      await anna.resetGroupSession("group");
      const sent = await post(anna, [boris], "hi");

      const revive = dieAfterWrites(boris, writesBeforeDeath);
      await Promise.allSettled([boris.activateThisDevice()]);
      died = revive();
      // The server already has the new identity when the local writes begin. A death before the
      // final write leaves another key in storage, which repair detects and answers with a new
      // activation.
      await repair(boris);
      expect(await tell(boris, anna, "new me")).toBe("new me");
      await expect(readPost(boris, sent)).rejects.toThrow("нет ключа");
    }
  });

  // The columns are the status fields to override, the records to remove and whether a repair is
  // expected. A disabled device returns false before its storage is read, so even a lost account
  // is not repaired there. A lost identity key counts as a fault although the server names none to
  // compare with.
  it.each([
    ["all is well", {}, [], false],
    ["the server names no key", { identityKey: undefined }, [], false],
    ["the device is not enabled", { enabled: false }, ["account"], false],
    ["the server names another key", { identityKey: "other" }, [], true],
    ["the account is gone", {}, ["account"], true],
    ["the identity key is gone", { identityKey: undefined }, ["identityKey"], true],
  ])("is repeated as a repair, or not, when %s", async (_, fields, lost, repaired) => {
    const status = await anna.fetchStatus();
    await anna.storage.remove(lost);
    expect(await anna.repairMissingLocalKeys({ ...status, ...fields })).toBe(repaired);
    // Activation creates a new identity, so a changed key on the server confirms the returned
    // value.
    expect(server.keysOf(anna).identityKey !== status.identityKey).toBe(repaired);
  });
});

describe("topping up one-time keys", () => {
  it.each([0, 49, 50])("fills %i up to fifty keys that work", async (left) => {
    // Shortening the server's list sets what is missing: 0 left asks for 50 keys, 49 for one, and
    // 50 returns early.
    server.keysOf(boris).oneTimeKeys.length = left;
    await topUp(boris);
    expect(server.keysOf(boris).oneTimeKeys).toHaveLength(50);
    expect(await tell(anna, boris, "hi")).toBe("hi");
  });

  it("uploads the same keys until the server has taken them, and forgets none that it hands out", async () => {
    server.keysOf(boris).oneTimeKeys.length = 10;
    const { uploadOneTimeKeys } = boris.api;
    const upload = vi.spyOn(boris.api, "uploadOneTimeKeys").mockRejectedValue(new Error("no network"));
    // Each attempt lacks 40 keys. Generating new ones every time would make 160, more than the
    // hundred an account can hold, and would push out older keys that the server still hands out.
    for (let attempt = 0; attempt < 4; attempt++) await expect(topUp(boris)).rejects.toThrow("no network");
    expect(await tell(anna, boris, "under an old key")).toBe("under an old key");

    // Here the server takes the keys but the answer is lost, so the device must have stored them
    // before uploading.
    upload.mockImplementationOnce((keys) =>
      uploadOneTimeKeys(keys).then(() => Promise.reject(new Error("lost"))),
    );
    await expect(topUp(boris)).rejects.toThrow("lost");
    expect(await tell(await server.addDevice("clara"), boris, "under a new key")).toBe("under a new key");
  });
});

describe("several accounts on one device", () => {
  it("wipes all of the named account and nothing of the active one", async () => {
    await read(boris, anna, await write(anna, boris, "hi"), "e1");
    await post(boris, [anna], "hi");
    await anna.wipeLocal(boris.scope);

    const kept = Object.keys({ ...testPlatform.kv.dump(), ...testPlatform.credentials.dump() });
    expect(kept.filter((key) => key.includes(boris.scope))).toEqual([]);
    expect([await anna.hasLocalAccount(), await boris.hasLocalAccount()]).toEqual([true, false]);
  });

  it("remembers nothing after a wipe, and can start again", async () => {
    const payload = await write(anna, boris, "hi");
    await read(boris, anna, payload, "e1");
    await boris.devicesOf("anna");
    await boris.wipeLocal(boris.scope);

    expect(await boris.knownDevicesOf("anna")).toBe(0);
    // This payload was read before the wipe, so a surviving journal entry could still have
    // answered for it.
    await expect(read(boris, anna, payload, "e1")).rejects.toThrow("e2ee: устройство не активировано");
    await expect(write(boris, anna, "hi")).rejects.toThrow("e2ee: устройство не активировано");
    await boris.activateThisDevice();
    // Dropping the memory makes the next message depend on what activation has stored.
    boris.resetProcessCaches();
    expect(await tell(boris, anna, "back")).toBe("back");
  });

  it("keeps no account's keys in memory once another is active", async () => {
    await tell(anna, boris, "hi");
    const { scope } = anna.env;
    anna.env.scope = async () => "the next account";
    await expect(write(anna, boris, "hi")).rejects.toThrow("e2ee: устройство не активировано");
    anna.env.scope = scope;
    const reads = vi.spyOn(anna.storage, "getAll");
    // The other scope replaced the keyring in memory, so coming back has to read storage again,
    // which the spy confirms.
    expect(await tell(anna, boris, "back")).toBe("back");
    expect(reads).toHaveBeenCalled();
  });

  it("finishes a task in the account that began it", async () => {
    const { claimKeys } = anna.api;
    // The scope changes in the middle of the encryption. The task already holds Anna's keyring, so
    // its later writes must still go to her account.
    vi.spyOn(anna.api, "claimKeys").mockImplementation((devices) => {
      anna.env.scope = async () => "another";
      return claimKeys(devices);
    });
    expect(await tell(anna, boris, "hi")).toBe("hi");
    expect(Object.keys(testPlatform.kv.dump()).filter((key) => key.includes("another"))).toEqual([]);
    // Both calls look up the scope anew and so ask about the other account, which has nothing
    // stored.
    expect([await anna.hasLocalAccount(), await anna.cachedDevicesOf("boris")]).toEqual([false, null]);
  });
});
