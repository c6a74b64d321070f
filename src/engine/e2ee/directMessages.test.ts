/*
 * Runs whole devices against a key server in memory, to check that messages between them stay
 * readable through crossing, delay, replay, altered payloads, new identities, failing storage and
 * restarts. Each test starts with a fresh server and one device each for anna and boris; `write`
 * encrypts, `read` decrypts, and `tell` does both in turn. Opening a message spends its keys, so
 * where a second read succeeds, the answer comes from the journal or the first read has stored
 * nothing. `resetProcessCaches` plays a restart: what is known afterwards must come from the
 * storage.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import {
  createKeyServer,
  dieAfterWrites,
  type KeyServer,
  payloadFor,
  read,
  type TestDevice,
  tell,
  write,
} from "../../../tests/support/keyServer";
import { errorCodeOf, errorStatusOf } from "../../foundation/errors/errorBody";
import { now } from "../../platform/clock";
import { testPlatform } from "../../platform/testing";
import { textToB64 } from "./crypto/encoding";
import { hkdf32, KEY_LABELS } from "./crypto/hkdf";
import { nativeSmallCrypto } from "./crypto/nativeCrypto";
import { getOlm } from "./olm/olmBuild";
import { DECRYPT_JOURNAL_MAX_AGE_MS } from "./store/decryptJournal";
import { credentialVaultFor, PICKLE_SECRET } from "./store/vault";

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

/**
 * Changes fields of the outer JSON only, so an untouched `body` remains a genuine ciphertext under
 * a false label.
 */
const altered = (payload: string, fields: object) => JSON.stringify({ ...JSON.parse(payload), ...fields });

describe("writing to devices", () => {
  it("reaches each of the peer's devices once, then our other ones, and claims keys only once", async () => {
    const readers = [
      boris,
      await server.addDevice("boris", "tablet"),
      await server.addDevice("anna", "laptop"),
    ];
    const claims = vi.spyOn(anna.api, "claimKeys");
    for (const text of ["привет 👋", "again"]) {
      // The list names the sender herself and one peer twice, and neither may add a ciphertext.
      // The refresh of her own list makes sure that the new laptop is found.
      const sent = await anna.encryptForUsers(["anna", "boris", "boris"], text, { refresh: ["anna"] });
      expect(sent.map(({ deviceId }) => deviceId)).toEqual(["boris-phone", "tablet", "laptop"]);
      for (const reader of readers) expect(await read(reader, anna, payloadFor(reader, sent))).toBe(text);
    }
    // One claim serves both rounds: the second finds a session with all three devices.
    expect(claims).toHaveBeenCalledOnce();
    // His own account is the only recipient and has no other device, which gives an empty list and
    // not the refusal for a peer without devices.
    expect(await boris.encryptTo("boris", "a note to nobody")).toEqual([]);
  });

  it("claims fifty devices at a time, and leaves out those that get no bundle", async () => {
    const { data } = await anna.api.getDevices("boris");
    // With the one real device this makes 120, claimed as 50, 50 and 20. The real one stands last,
    // so it is reached only if the chunks before it, which yield no bundles, do not stop the run.
    const gone = Array.from({ length: 119 }, (_, n) => ({ deviceId: `gone${n}`, identityKey: `key${n}` }));
    await anna.storage.set("devices.boris", JSON.stringify([...gone, ...data.devices]));
    const claims = vi.spyOn(anna.api, "claimKeys");

    expect(await anna.encryptTo("boris", "hi")).toMatchObject([{ deviceId: boris.deviceId }]);
    expect(claims.mock.calls.map(([devices]) => devices.length)).toEqual([50, 50, 20]);
  });

  it("refuses like the server while the peer has no device, and asks again each time", async () => {
    const error = await anna.encryptTo("clara", "hi").catch((thrown: unknown) => thrown);
    expect([errorCodeOf(error), errorStatusOf(error)]).toEqual(["E2EE_PEER_NOT_ENABLED", 409]);
    // The first attempt has left an empty list in the cache, so this succeeds only because an
    // empty result makes the sender ask the server again.
    expect(await tell(anna, await server.addDevice("clara"), "hi")).toBe("hi");
  });

  it("finds a device that the cached list lacks", async () => {
    // Fills the cache before the tablet exists.
    await anna.devicesOf("boris");
    const tablet = await server.addDevice("boris", "tablet");
    expect(await anna.encryptForDevice("boris", "tablet", "hi")).toMatchObject({ deviceId: "tablet" });
    expect(await anna.deviceOfIdentity("boris", server.keysOf(tablet).identityKey)).toBe("tablet");
    expect(await anna.encryptForDevice("boris", "nothing", "hi")).toBeNull();
    expect(await anna.deviceOfIdentity("boris", "nobody")).toBeNull();
  });

  it("refuses a bundle whose prekey somebody has swapped", async () => {
    // The bundle now pairs the identity key of boris with a prekey that anna's key has signed, so
    // the signature check fails.
    server.keysOf(boris).signedPrekey = server.keysOf(anna).signedPrekey;
    await expect(write(anna, boris, "hi")).rejects.toThrow("BAD_MESSAGE_MAC");
    // A session is stored only after it has been created, so the refusal leaves no record behind.
    expect(await anna.storage.keysWithPrefix("session.")).toEqual([]);
  });

  it("reads no keys from the storage again, but after a write that has failed", async () => {
    await tell(anna, boris, "first");
    const reads = [anna, boris].map(({ storage }) => vi.spyOn(storage, "getAll"));
    await tell(anna, boris, "second");
    for (const spy of reads) expect(spy).not.toHaveBeenCalled();

    const payload = await write(anna, boris, "third");
    // The message is opened, but its new session state cannot be stored. The repeat works only if
    // that state is dropped from memory as well, since a ratchet that had moved on would refuse
    // the same message.
    vi.spyOn(boris.storage, "setAll").mockRejectedValueOnce(new Error("full"));
    await expect(read(boris, anna, payload)).rejects.toThrow("full");
    expect(await read(boris, anna, payload)).toBe("third");
  });

  it("keeps the ratchet straight when everything is asked for at once", async () => {
    // Writes that overlapped would start from the same session state. The reading is reversed too,
    // so `m19` is opened first, as envelope `e0`, and has to set up the session for the nineteen
    // that were written before it.
    const texts = Array.from({ length: 20 }, (_, n) => `m${n}`);
    const payloads = await Promise.all(texts.map((text) => write(anna, boris, text)));
    const reading = payloads.toReversed().map((payload, n) => read(boris, anna, payload, `e${n}`));
    expect(await Promise.all(reading)).toEqual(texts.toReversed());
  });

  it("lets two devices go on talking whose messages cross, from the first one on", async () => {
    for (const text of ["one", "two", "three"]) {
      // Both write before either reads, so in the first round each side begins a session of its
      // own and receives the other's.
      const [toBoris, toAnna] = [await write(anna, boris, text), await write(boris, anna, text)];
      expect([await read(boris, anna, toBoris), await read(anna, boris, toAnna)]).toEqual([text, text]);
    }
    expect([await tell(anna, boris, "four"), await tell(boris, anna, "five")]).toEqual(["four", "five"]);
  });

  it.each([
    ["the old one", false],
    ["another that the peer had begun", true],
  ])("writes in a new session after a sign-in, and reads what comes late in %s", async (_, isBegun) => {
    // Makes boris forget his session with anna, in the storage and in memory, so that his next
    // message begins a new one.
    const dropSession = async () => {
      await boris.storage.remove([`session.${anna.address}`]);
      boris.resetProcessCaches();
    };
    await tell(anna, boris, "hi");
    await tell(boris, anna, "hello");
    // Decides which session the late messages belong to: the one that anna knows already, or one
    // she first hears of when she reads them.
    if (isBegun) await dropSession();
    const late = [await write(boris, anna, "late"), await write(boris, anna, "later")] as const;
    await anna.retireSessions(anna.scope);
    // From here boris has no session at all, so he can read "back" only if it begins a new one. A
    // reply in the session of "late" would be lost on him.
    await dropSession();

    expect(await read(anna, boris, late[0])).toBe("late");
    expect(await tell(anna, boris, "back")).toBe("back");
    // Reading this must not make the old session the current one again, which the next message
    // checks.
    expect(await read(anna, boris, late[1])).toBe("later");
    expect(await tell(anna, boris, "again")).toBe("again");
  });

  it("starts anew with a peer who has changed identity", async () => {
    await tell(anna, boris, "hi");
    // The server still lists the key that the session was made with, so there is nothing to reset.
    expect(await anna.resetDevicesOf("boris")).toBe(false);
    const late = await write(boris, anna, "late");
    // Gives boris a new identity. The session that anna holds belongs to the old one, so what she
    // writes in it cannot be read.
    await boris.activateThisDevice();
    await expect(tell(anna, boris, "lost")).rejects.toThrow();

    // What was announced by a reset that then failed is announced again.
    await expect(
      anna.resetDevicesOf("boris", () => Promise.reject(new Error("disk full"))),
    ).rejects.toThrow();
    expect(await anna.resetDevicesOf("boris")).toBe(true);
    // The sessions are retired by now, and a retired one no longer counts as stale.
    expect(await anna.resetDevicesOf("boris")).toBe(false);
    expect(await read(anna, boris, late), "what the device wrote before it had gone").toBe("late");
    expect([await tell(anna, boris, "new"), await tell(boris, anna, "yes")]).toEqual(["new", "yes"]);
  });

  it("announces only once that a device has gone, also when its first message comes later", async () => {
    // Stays unread until boris has changed his identity, while anna writes to him in a session of
    // her own.
    const first = await write(boris, anna, "first");
    await tell(anna, boris, "hi");
    await boris.activateThisDevice();
    expect(await anna.resetDevicesOf("boris")).toBe(true);
    // The message still opens with the old identity key. The session it brings must not come into
    // use, or the next reset would find a stale device again and announce it a second time.
    expect(await read(anna, boris, first)).toBe("first");
    expect(await anna.resetDevicesOf("boris")).toBe(false);
  });
});

describe("reading", () => {
  it.each([
    ["a one-time key", 50],
    ["the signed prekey", 0],
  ])("refuses a replay in a session on %s", async (_, keysLeft) => {
    // With no one-time keys left the bundle can carry none, and the session rests on the signed
    // prekey alone. No spent one-time key can then give the replay away.
    server.keysOf(boris).oneTimeKeys.length = keysLeft;
    const first = await write(anna, boris, "first");
    expect(await read(boris, anna, first)).toBe("first");
    // Once anna has read an answer, her messages no longer carry the session setup. So `first` and
    // `later` are of the two different Olm message types, and both are replayed below.
    await tell(boris, anna, "answer");
    const later = await write(anna, boris, "later");
    expect(await read(boris, anna, later)).toBe("later");

    for (const payload of [first, later]) {
      // Under another envelope ID the journal has no answer, so the refusal must come from Olm
      // itself.
      await expect(read(boris, anna, payload, "another envelope")).rejects.toThrow("OLM.");
    }
  });

  it("refuses a message under the wrong sender", async () => {
    const clara = await server.addDevice("clara");
    const asAnna = { senderKey: server.keysOf(anna).identityKey };
    await tell(anna, boris, "hi");
    const opening = await write(clara, boris, "I am Anna");
    // The opening message itself names the identity key of its writer, which does not fit the key
    // claimed outside.
    await expect(read(boris, anna, altered(opening, asAnna))).rejects.toThrow("BAD_MESSAGE_KEY_ID");

    // From now on the key is on record as clara's.
    await read(boris, clara, opening);
    await tell(boris, clara, "no");
    const later = await write(clara, boris, "I am");
    // Refused by the owner check, before any decryption: the key is on record for clara, and the
    // directory does not list it for anna.
    await expect(read(boris, anna, later)).rejects.toMatchObject({ code: "WRONG_SENDER" });
    // With anna's key the owner check passes, but no session with her can verify the message.
    await expect(read(boris, anna, altered(later, asAnna))).rejects.toThrow("BAD_MESSAGE_MAC");
    // The refused attempts must not have harmed the real session.
    expect(await tell(anna, boris, "still me")).toBe("still me");
  });

  it("goes on reading a sender whose message to somebody else was passed on to us", async () => {
    const clara = await server.addDevice("clara");
    // The server now gives out the keys of boris for clara's device, so what anna writes to clara
    // can be opened by boris, who then records anna's key as clara's.
    server.published.set(clara.deviceId, { ...server.keysOf(boris), userId: "clara" });
    await read(boris, clara, await write(anna, clara, "for Clara"));
    const { identityKey } = server.keysOf(anna);
    const getDevices = vi.spyOn(boris.api, "getDevices").mockRejectedValueOnce(new Error("offline"));

    const message = await write(anna, boris, "for Boris");
    // The owner on record is wrong, so the server has to be asked. While it cannot be reached the
    // error must be its own and not `WRONG_SENDER`, since the message may well be genuine.
    await expect(read(boris, anna, message)).rejects.toThrow("offline");
    // A failed request does not count as a check, so the repeat may ask again at once. It succeeds
    // and puts the key on record for anna.
    expect(await read(boris, anna, message)).toBe("for Boris");
    boris.resetProcessCaches();
    expect(await tell(anna, boris, "again")).toBe("again");

    getDevices.mockClear();
    for (let n = 0; n < 3; n++)
      await expect(boris.checkKeyOwner(identityKey, "clara")).rejects.toMatchObject({ code: "WRONG_SENDER" });
    await boris.checkKeyOwner(identityKey, "anna");
    // The first refusal asks the server, the next two fall within the minute in which it is not
    // asked again, and the check for anna needs no request.
    expect(getDevices).toHaveBeenCalledOnce();
  });

  // The last three exceed a size limit, which is counted in bytes: 30,000 euro signs are fewer
  // characters than the 70,000 letters but take 90,000 bytes in UTF-8.
  it.each([
    ["another algorithm", { algorithm: "olm.v2" }, "e2ee: неизвестный алгоритм olm.v2"],
    ["no body", { body: null }, "повреждён"],
    ["a body of noise", { body: "AAAA" }, "OLM."],
    ["a body that would overflow libolm's stack", { body: "A".repeat(70_000) }, "повреждён"],
    ["a body that would as UTF-8", { body: "€".repeat(30_000) }, "повреждён"],
    ["a key that would", { senderKey: "A".repeat(70_000) }, "повреждён"],
  ])("refuses %s, stores nothing and reads on", async (_, fields, reason) => {
    const payload = await write(anna, boris, "hi");
    const stored = testPlatform.kv.dump();
    await expect(read(boris, anna, altered(payload, fields), "e1")).rejects.toThrow(reason);
    // A refused message must leave no trace, neither in the journal nor in the account or session;
    // otherwise the genuine one could not be read under the same envelope ID.
    expect(testPlatform.kv.dump()).toEqual(stored);
    expect(await read(boris, anna, payload, "e1")).toBe("hi");
  });

  it("frees every olm object, also when a step fails", async () => {
    const [payload, { Account, Session }] = [await write(anna, boris, "hi"), getOlm()];
    // The spies are set after the message has been written, so only the frees of the two reads
    // count, the failing one included.
    const frees = [vi.spyOn(Account.prototype, "free"), vi.spyOn(Session.prototype, "free")];
    await expect(read(boris, anna, altered(payload, { body: "AAAA" }))).rejects.toThrow();
    await read(boris, anna, payload);
    expect(frees.map((free) => free.mock.calls.length)).toEqual([2, 2]);
  });
});

// Nine friends with a session at both ends make eighteen, two more than are held. Those that had
// to give way must go on from their stored state.
it("holds sixteen sessions between messages, talks on in all others too, and frees what it holds at a sign-out", async () => {
  const friends: TestDevice[] = [];
  while (friends.length < 9) friends.push(await server.addDevice(`friend${friends.length}`));
  for (const text of ["one", "two", "three"]) {
    for (const friend of friends) {
      expect(await tell(anna, friend, text)).toBe(text);
      expect(await tell(friend, anna, text)).toBe(text);
    }
  }

  const free = vi.spyOn(getOlm().Session.prototype, "free");
  anna.resetProcessCaches();
  expect(free).toHaveBeenCalledTimes(16);
  // Nothing is held any more, so these sessions are loaded from the storage again.
  for (const friend of friends) expect(await tell(friend, anna, "four")).toBe("four");
});

describe("the decrypt journal", () => {
  it("answers for an envelope until it is cleared, through a restart and a new identity", async () => {
    const payload = await write(anna, boris, "top secret");
    await read(boris, anna, payload, "e1");
    // The new identity replaces the account that could open the message, and the restart empties
    // the memory, so only the stored journal can still answer.
    await boris.activateThisDevice();
    boris.resetProcessCaches();
    expect(await read(boris, anna, payload, "e1")).toBe("top secret");
    const [itemKey = ""] = await boris.storage.keysWithPrefix("decryptJournal.");
    const sealed = (await boris.storage.get(itemKey)) ?? expect.unreachable();
    // Looks at the raw bytes, because Base64 alone would hide the word even if the text were
    // stored in the clear.
    expect(atob(sealed)).not.toContain("secret");

    await boris.clearDecryptJournalEntries(["e1"]);
    boris.resetProcessCaches();
    // Without its entry the message has to be decrypted anew, which its spent keys no longer
    // allow.
    await expect(read(boris, anna, payload, "e1")).rejects.toThrow("OLM.");
  });

  it("keeps a batch as one item, from which the acknowledged envelopes go and the others stay", async () => {
    const sender = { senderId: anna.userId, senderDeviceId: anna.deviceId };
    const batch = [];
    for (const id of ["e0", "e1", "e2"])
      batch.push({ ...sender, id, encryptedPayload: await write(anna, boris, id) });
    const payloads = batch.map(({ encryptedPayload }) => encryptedPayload);
    const items = () => boris.storage.keysWithPrefix("decryptJournal.");
    const readAfterRestart = () => {
      boris.resetProcessCaches();
      // A message that is no longer in the journal cannot be decrypted a second time, so "gone"
      // stands for a removed entry.
      return Promise.all(
        payloads.map((payload, n) => read(boris, anna, payload, `e${n}`).catch(() => "gone")),
      );
    };

    await boris.decryptAhead(batch);
    // Three plaintexts share one item, as the batch is stored in a single write.
    expect(await items()).toHaveLength(1);
    expect(await readAfterRestart()).toEqual(["e0", "e1", "e2"]);
    await boris.clearDecryptJournalEntries(["e0"]);
    await boris.clearDecryptJournalEntries(["e2"]);
    // Clearing `e0` and `e2` has to rewrite the shared item without them, not delete it.
    expect(await readAfterRestart()).toEqual(["gone", "e1", "gone"]);
    await boris.clearDecryptJournalEntries(["e1"]);
    // The item itself goes with its last entry.
    expect(await items()).toEqual([]);
  });

  // Such an item holds a single text and its time, under a key with the envelope ID in it. The
  // payload "spent" is no valid message, so the text can only come from the journal.
  it("answers from the item of an earlier build", async () => {
    const pickleKey = await credentialVaultFor(boris.scope).getOrCreate(PICKLE_SECRET);
    const key = await hkdf32(nativeSmallCrypto, textToB64(pickleKey), KEY_LABELS.decryptJournal);
    const sealed = await nativeSmallCrypto.sealSmall(key, textToB64(JSON.stringify({ p: "old", at: now() })));
    await boris.storage.set("decryptJournal.e1", sealed);
    expect(await read(boris, anna, "spent", "e1")).toBe("old");
  });

  it("loses no message, at whichever write the app dies", async () => {
    const texts = ["one", "two", "three"];
    // Allows no write at first, then one more in each round, and ends with the first round in
    // which the reader survives. Each round has a new reader, so that no session or journal entry
    // is left over from the one before.
    for (let writesBeforeDeath = 0, died = true; died; writesBeforeDeath++) {
      const reader = await server.addDevice(`reader${writesBeforeDeath}`);
      const payloads = await Promise.all(texts.map((text) => write(anna, reader, text)));
      const readAll = () =>
        Promise.allSettled(payloads.map((payload, n) => read(reader, anna, payload, `e${n}`)));

      const revive = dieAfterWrites(reader, writesBeforeDeath);
      // These reads may fail in part; `allSettled` keeps the round going until the reader is
      // revived.
      await readAll();
      died = revive();
      // Each message must now be readable, from the journal if its write was completed, or by
      // decryption if nothing of it was stored. A spent key without a journal entry would show up
      // here.
      expect(await readAll()).toEqual(texts.map((value) => ({ status: "fulfilled", value })));
      // Shows that the session survived too and not just the texts.
      expect(await tell(reader, anna, "answer")).toBe("answer");
    }
  });

  it("drops an entry that the server keeps no longer, when the next one is added", async () => {
    const old = await write(anna, boris, "old");
    await read(boris, anna, old, "e1");
    // Moves the clock one millisecond past the maximum age.
    vi.spyOn(Date, "now").mockReturnValue(now() + DECRYPT_JOURNAL_MAX_AGE_MS + 1);
    // Age alone does not remove an entry: it answers until another one is added.
    expect(await read(boris, anna, old, "e1")).toBe("old");
    await read(boris, anna, await write(anna, boris, "new"), "e2");
    await expect(read(boris, anna, old, "e1")).rejects.toThrow("OLM.");
  });

  it("keeps its entries while it cannot be read, and drops only one that is damaged", async () => {
    const [first, second] = [await write(anna, boris, "first"), await write(anna, boris, "second")];
    await read(boris, anna, first, "e1");
    boris.resetProcessCaches();
    // The journal cannot be listed once. A new message must still be read and recorded, without
    // overwriting what is already stored there.
    vi.spyOn(boris.storage, "keysWithPrefix").mockRejectedValueOnce(new Error("busy"));
    expect(await read(boris, anna, second, "e2")).toBe("second");
    vi.spyOn(boris.storage, "keysWithPrefix").mockRejectedValueOnce(new Error("busy"));
    // This message is spent, so decryption fails as well. The error that comes out is the
    // journal's, which tells the caller that a repeat may help, as it does below.
    await expect(read(boris, anna, first, "e1")).rejects.toThrow("busy");

    // An item that cannot be opened must cost neither of the good entries. It alone is deleted.
    await boris.storage.set("decryptJournal.e0", "AAAA");
    expect([await read(boris, anna, first, "e1"), await read(boris, anna, second, "e2")]).toEqual([
      "first",
      "second",
    ]);
    expect(await boris.storage.get("decryptJournal.e0")).toBeNull();
  });
});
