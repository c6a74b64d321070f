/*
 * Makes Boris's storage fail at chosen steps of receiving, and checks that what could not be
 * stored is neither acknowledged nor lost. The first test lets one call fail and follows a message
 * and its deletion until both are acknowledged. The second lets decryption fail without end and
 * counts the tries as the stopped clock is moved by hand.
 */
import { describe, expect, it, vi } from "vitest";
import {
  annaAndBoris,
  type Device,
  DIRECT,
  GROUP,
  until,
  withStoppedClock,
} from "../../../../tests/support/protocolWorld";

withStoppedClock();

const diskFull = new Error("disk full");

describe("an envelope that the storage kept from being taken in", () => {
  it.each<[string, string, (boris: Device) => unknown]>([
    ["opened", DIRECT, ({ e2ee }) => vi.spyOn(e2ee, "decryptFrom").mockRejectedValueOnce(diskFull)],
    ["written", DIRECT, ({ writer }) => vi.spyOn(writer, "appendIncoming").mockRejectedValueOnce(diskFull)],
    [
      "opened, a room key",
      GROUP,
      ({ e2ee }) => vi.spyOn(e2ee, "decryptFrom").mockRejectedValueOnce(diskFull),
    ],
    [
      "kept, a room key",
      GROUP,
      ({ e2ee }) => vi.spyOn(e2ee, "handleRoomKey").mockRejectedValueOnce(diskFull),
    ],
  ])("holds a deletion back, and both come again by themselves: not %s", async (_, chat, breakOnce) => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("regretted", chat);
    await anna.protocol.sendDeleteMessage(chat, "boris", (await anna.rows(chat))[0]!);
    const ids = boris.inbox.map(({ id }) => id);

    // The mock rejects a single call, so the retry meets working storage.
    breakOnce(boris);
    await boris.receive();
    expect(boris.acked()).not.toContain(ids[0]);
    expect(boris.acked()).not.toContain(ids.at(-1));

    await vi.advanceTimersByTimeAsync(1000);
    // Moving the clock only starts the retry, whose work ends later, so the check repeats until
    // the ACKs are out.
    await until(async () => {
      await boris.protocol.flushAcks();
      expect(boris.acked().toSorted()).toEqual(ids.toSorted());
    });
    // Had the deletion run before its target was stored, the row would still show the text.
    expect(await boris.rows(chat)).toMatchObject([{ deleted: true, body: "" }]);
  });

  it("is tried after growing pauses, and no more after a stop", async () => {
    const { anna, boris } = await annaAndBoris();
    const decrypt = vi.spyOn(boris.e2ee, "decryptFrom").mockRejectedValue(diskFull);
    await anna.write("hello");
    await boris.receive();

    const triesAfter = async (ms: number) => {
      await vi.advanceTimersByTimeAsync(ms);
      // A push takes its turn behind whatever is being handled.
      await boris.protocol.ingestFromPush({ envelopeKind: "unknown", conversationId: DIRECT } as never);
      return decrypt.mock.calls.length;
    };
    const tries = [];
    // The first try comes with `receive`, the second after 1000 ms and the third 2000 ms later;
    // 999 and 1999 stop just short.
    for (const ms of [999, 1, 1999, 1]) tries.push(await triesAfter(ms));
    expect(tries).toEqual([1, 2, 2, 3]);
    expect(await boris.rows()).toEqual([]);

    boris.protocol.stop();
    expect(await triesAfter(60_000)).toBe(3);
  });
});
