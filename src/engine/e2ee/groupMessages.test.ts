/*
 * Runs group messaging between test devices that share one key server, rebuilt for each test. Anna
 * sends, and the `roomKeys` returned with her message show which devices still lack the session's
 * key. The first group follows who is handed that key and when; the second follows which offered
 * keys a receiver stores, and what they open.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import {
  createKeyServer,
  GROUP,
  type KeyServer,
  post,
  readPost,
  refusal,
  type TestDevice,
  tell,
} from "../../../tests/support/keyServer";
import { fromBase64, toBase64 } from "../../platform/base64";
import { parseMegolmPayload } from "./payloads";
import type { GroupEncryptOptions } from "./types";

let server: KeyServer;
let anna: TestDevice;
let boris: TestDevice;

beforeEach(async () => {
  // Skipping an unreachable member and handing a key out again both log a warning, which these
  // tests provoke on purpose.
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  server = createKeyServer();
  anna = await server.addDevice("anna");
  boris = await server.addDevice("boris");
});

afterEach(() => vi.restoreAllMocks());

/** Who would get the room key with Anna's next message. */
async function lacking(options?: GroupEncryptOptions, members = ["boris"]): Promise<string[]> {
  // The keys are never marked as shared here, so asking does not make Boris a holder, though it
  // does use up a message index.
  const { roomKeys } = await anna.encryptGroupMessage(GROUP, members, "…", options);
  return roomKeys.map(({ deviceId }) => deviceId);
}

describe("sending to a group", () => {
  it("shares the key once, and every device reads in any order, also after a restart", async () => {
    const readers = [boris, await server.addDevice("anna", "laptop")];
    // The laptop has only just joined, so Anna's own device list is fetched afresh to have it
    // among the targets.
    await anna.devicesOf("anna", { force: true });
    const first = await post(anna, readers, "first");
    anna.resetProcessCaches();
    const second = await post(anna, readers, "second");
    // The two keys go to Boris and the laptop; the sending device gets none, as it stored an
    // inbound copy when the session began.
    expect(first).toMatchObject({ messageIndex: 0, roomKeys: { length: 2 } });
    expect(second).toMatchObject({ messageIndex: 1, roomKeys: [], sessionId: first.sessionId });

    // The later message is read first, so opening index 1 must not cost a reader index 0, even
    // with the caches emptied in between.
    for (const reader of [anna, ...readers]) {
      expect(await readPost(reader, second)).toBe("second");
      reader.resetProcessCaches();
      expect(await readPost(reader, first)).toBe("first");
    }
  });

  it("hands the key out until its delivery is confirmed for this very session", async () => {
    const { sessionId } = await anna.encryptGroupMessage(GROUP, ["boris"], "hi");
    // A confirmation that names another session is ignored, so Boris still counts as lacking the
    // key.
    await anna.markRoomKeysShared(GROUP, "an earlier session", [boris.address]);
    expect(await lacking()).toEqual([boris.deviceId]);
    await anna.markRoomKeysShared(GROUP, sessionId, [boris.address]);
    expect(await lacking()).toEqual([]);
  });

  // Each case makes Boris stop counting as a holder while the session itself lives on, so the next
  // message keeps its `sessionId` and carries one key again.
  it.each<[string, () => Promise<unknown>]>([
    ["the server says that it lacks it", () => lacking({ reshare: [boris.address] })],
    ["it has a new identity", () => boris.activateThisDevice().then(() => lacking({ refresh: ["boris"] }))],
    [
      "its sessions were dropped, even if it has a new one by now",
      async () => {
        vi.spyOn(anna.api, "getDevices").mockRejectedValueOnce(new Error("offline"));
        await anna.resetDevicesOf("boris");
        // Gives Boris a fresh pairwise session, so having one for his current identity cannot by
        // itself prove that he still holds the group key.
        await anna.encryptTo("boris", "hi");
      },
    ],
    [
      "the record has an old format",
      async () => {
        const record = JSON.parse((await anna.storage.get(`groupOut.${GROUP}`)) ?? "");
        // Only the version changes: the session must survive, but its list of holders must no
        // longer count.
        await anna.storage.set(`groupOut.${GROUP}`, JSON.stringify({ ...record, v: 1 }));
        anna.resetProcessCaches();
      },
    ],
  ])("hands a device the same session's key again when %s", async (_, happen) => {
    const { sessionId } = await post(anna, [boris], "first");
    await happen();
    const next = await post(anna, [boris], "next");
    expect(next).toMatchObject({ sessionId, roomKeys: [{ deviceId: boris.deviceId }] });
    expect(await readPost(boris, next)).toBe("next");
  });

  it("skips a member who cannot get keys, but not one who could not be asked about", async () => {
    const getDevices = vi.spyOn(anna.api, "getDevices");
    // Clara comes first, so the single rejection meets her request. An unknown error fails the
    // whole send, since dropping her could leave out a member who is able to read.
    getDevices.mockRejectedValueOnce(new Error("offline"));
    await expect(lacking({}, ["clara", "boris"])).rejects.toThrow("offline");
    for (const code of ["E2EE_PEER_NOT_ENABLED", "CONTACT_NOT_FOUND"]) {
      getDevices.mockRejectedValueOnce(refusal(code));
      expect(await lacking({}, ["clara", "boris"])).toEqual([boris.deviceId]);
    }
  });

  it.each(["getDevices", "claimKeys"] as const)(
    "lets other chats go on while it waits for %s",
    async (call) => {
      // Done before the stub is in place, so the first contact between these two is already over.
      await tell(boris, anna, "hi");
      // A newcomer needs both a device list and a claimed key, so the send reaches either stubbed
      // call.
      await server.addDevice("clara");
      let fail: ((error: Error) => void) | undefined;
      vi.spyOn(anna.api, call).mockImplementation(() => new Promise<never>((_, reject) => (fail = reject)));
      const sending = anna.encryptGroupMessage(GROUP, ["clara"], "…");
      // Once `fail` is set, the send is known to be waiting on the server. Were that wait a task
      // of the engine's chain, the exchange below would hang.
      await vi.waitFor(() => expect(fail).toBeDefined());
      expect(await tell(boris, anna, "meanwhile")).toBe("meanwhile");
      fail?.(new Error("offline"));
      await expect(sending).rejects.toThrow("offline");
    },
  );

  it("shuts out whoever has left once the session is reset, and keeps the past readable", async () => {
    const before = await post(anna, [boris], "before");
    await anna.resetGroupSession(GROUP);
    await expect(anna.exportCurrentGroupKey(GROUP)).rejects.toThrow("e2ee: групповая сессия не создана");
    // The reset removed the outbound record, so this post starts a new session whose key Boris is
    // never given.
    const after = await post(anna, [], "after");
    await expect(readPost(boris, after)).rejects.toThrow("e2ee: нет ключа группы для этой сессии");
    expect(await readPost(anna, before)).toBe("before");
  });
});

describe("room keys", () => {
  /** Boris joins at the second message. */
  async function lateJoiner() {
    // This takes index 0 and the next post index 1, so the key Boris receives opens nothing before
    // index 1.
    const early = await post(anna, [], "early");
    const late = await post(anna, [boris], "late");
    const { senderKey, sessionId } = late;
    async function exportFrom(holder: TestDevice, index: number) {
      const key = await holder.exportGroupKeyAt(GROUP, senderKey, sessionId, index);
      // Marked as exported, the key is not taken as the owner's own, so it must agree with a
      // stored one.
      return { ...(key ?? expect.unreachable()), exported: true };
    }
    return { early, late, senderKey, sessionId, exportFrom };
  }

  it("are replaced only by one that reaches further back", async () => {
    const { early, late, senderKey, exportFrom } = await lateJoiner();
    await expect(readPost(boris, early)).rejects.toThrow("UNKNOWN_MESSAGE_INDEX");
    // Index 0 is asked for, but the export starts at the larger of 0 and Boris's first known
    // index, 1.
    expect(await exportFrom(boris, 0)).toMatchObject({ fromIndex: 1 });

    // Anna's key from 0, ratcheted one step, equals the one held from 1, so it replaces it. The
    // next two start at 5 and 2, which the stored key already reaches, and change nothing.
    await boris.handleRoomKey(GROUP, senderKey, await exportFrom(anna, 0));
    await boris.handleRoomKey(GROUP, senderKey, await exportFrom(anna, 5));
    await boris.handleRoomKey(GROUP, senderKey, await anna.exportCurrentGroupKey(GROUP));
    boris.resetProcessCaches();
    expect([await readPost(boris, early), await readPost(boris, late)]).toEqual(["early", "late"]);
  });

  it("are refused when made up, mislabelled or oversized", async () => {
    const { late, senderKey, exportFrom } = await lateJoiner();
    const genuine = await exportFrom(anna, 0);
    // The ratchet lies between a header of five bytes and the public key that is the session's id.
    const madeUp = toBase64(fromBase64(genuine.sessionKey).fill(7, 5, 133)).replace(/=+$/, "");
    const offer = (fields: object) => boris.handleRoomKey(GROUP, senderKey, { ...genuine, ...fields });

    // The id still matches, so this key fails only when it is ratcheted from 0 to 1 and compared
    // with the stored one.
    await expect(offer({ sessionKey: madeUp })).rejects.toThrow("не сходится");
    await expect(offer({ sessionId: "other" })).rejects.toThrow("sessionId конверта не совпадает");
    await expect(offer({ sessionKey: "A".repeat(70_000) })).rejects.toThrow("повреждён");
    // None of the refused offers may have overwritten the stored key.
    expect(await readPost(boris, late)).toBe("late");
  });

  it("open nothing in another conversation or under another sender", async () => {
    const { late, senderKey, sessionId } = await lateJoiner();
    const { body } = parseMegolmPayload(late.payload);
    // Keys are stored under conversation, sender and session together, so one differing part is
    // enough to find none.
    await expect(boris.decryptGroupFrom("other", senderKey, sessionId, body)).rejects.toThrow("нет ключа");
    await expect(boris.decryptGroupFrom(GROUP, "other", sessionId, body)).rejects.toThrow("нет ключа");
    // An export without a stored key gives null, where decryption throws.
    expect(await boris.exportGroupKeyAt("other", senderKey, sessionId, 0)).toBeNull();
  });
});
