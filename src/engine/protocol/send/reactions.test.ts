/*
 * Checks what Anna and Boris each have stored after she reacts, when sends are taken, refused,
 * overlapped, left unanswered or cut short by a stop. Time moves only when a test advances it,
 * which fires the debounce timer. The send that follows is not awaited by anyone, so the tests
 * poll with until for its results. The row from setUp, with reactedAt 1, is what a refused
 * reaction has to fall back to.
 */
import { describe, expect, it, vi } from "vitest";
import {
  annaAndBoris,
  DIRECT,
  holdNextCall,
  hubRefusal,
  until,
  withStoppedClock,
} from "../../../../tests/support/protocolWorld";
import { HubDisconnectedError } from "../../hub/hubErrors";
import { REACTION_DEBOUNCE_MS } from "./reactions";

withStoppedClock();

const waitOut = () => vi.advanceTimersByTime(REACTION_DEBOUNCE_MS);

/** Anna reacts to a message of Boris's, on which both already know her 🙂. */
async function setUp() {
  const { anna, boris } = await annaAndBoris();
  const address = [DIRECT, "boris", "message", "anna"] as const;
  const row = { conversationId: DIRECT, targetSenderId: "boris", targetMsgId: "message", reactorId: "anna" };
  // Written straight into both storages, so that the send mock has no calls yet when a test
  // begins.
  for (const { writer } of [anna, boris]) await writer.applyReaction({ ...row, emoji: ["🙂"], reactedAt: 1 });
  return {
    anna,
    send: anna.channel.send,
    react: (emoji: string) =>
      anna.protocol.sendReaction(DIRECT, "boris", { senderId: "boris", msgId: "message" }, [emoji]),
    annas: () => anna.db.getReaction(...address),
    // Boris takes in what has arrived before his row is read, so polling this also moves his side
    // forward.
    async boriss() {
      await boris.receive();
      return boris.db.getReaction(...address);
    },
  };
}

describe("an own reaction", () => {
  it("shows at once, and of a burst only the last is sent, to wake the author", async () => {
    const { react, send, annas, boriss } = await setUp();
    await react("👍");
    // One millisecond short of the wait, so 👍 is still unsent when 🔥 cancels its timer and starts
    // a full wait: taps at 0 and 1199 ms give one send at 2399 ms.
    vi.advanceTimersByTime(REACTION_DEBOUNCE_MS - 1);
    await react("🔥");
    expect(await annas()).toMatchObject({ emoji: ["🔥"] });
    waitOut();
    // Whole rows are compared, so the times must agree too: after the answer Anna's row takes the
    // server's time.
    await until(async () => expect(await boriss()).toEqual(await annas()));
    expect(send.mock.calls).toMatchObject([[{ service: true, pushTo: ["boris"], pushPriority: "normal" }]]);
  });

  it("goes back to before the burst when it is refused, also after taps that overlap", async () => {
    const { react, send, annas } = await setUp();
    send.mockRejectedValue(hubRefusal("CHAT_CLOSED"));
    // The second tap finds the first one waiting and inherits its before, so the refusal restores
    // 🙂 and not 👍.
    await Promise.all([react("👍"), react("🔥")]);
    waitOut();
    await until(async () => expect(await annas()).toMatchObject({ emoji: ["🙂"], reactedAt: 1 }));
    expect(send).toHaveBeenCalledOnce();
  });

  // Each outcome sets what the next refusal falls back to: once 👍 is taken, a refused 🔥 leaves 👍;
  // with both refused, 🙂 is still the last row that others have.
  it.each([
    { first: "taken", second: "taken", left: "🔥" },
    { first: "taken", second: "refused", left: "👍" },
    { first: "refused", second: "taken", left: "🔥" },
    { first: "refused", second: "refused", left: "🙂" },
  ])(
    "changed during its send ($first, then $second) leaves $left on both sides",
    async ({ first, second, left }) => {
      const { anna, react, send, annas, boriss } = await setUp();
      const franked = vi.spyOn(anna.e2ee, "frankEnvelope");
      const firstSend = holdNextCall(send);
      const end = (call: typeof firstSend, how: string) =>
        how === "taken" ? call.proceed() : call.fail(hubRefusal("CHAT_CLOSED"));

      await react("👍");
      waitOut();
      await firstSend.called;
      await react("🔥");
      waitOut();
      // The second draft is due by now, but sendDueDraft returns while the first is in flight, so
      // nothing more has been franked.
      expect(franked).toHaveBeenCalledOnce();

      // Set before the first send ends, because that end starts the second send by itself.
      const secondSend = holdNextCall(send);
      end(firstSend, first);
      await secondSend.called;
      // Even a refusal of the first send does not touch the row on show while a newer draft
      // exists; it only decides that draft's before.
      expect(await annas()).toMatchObject({ emoji: ["🔥"] });
      end(secondSend, second);
      await until(async () => {
        expect(await annas()).toMatchObject({ emoji: [left] });
        expect(await boriss()).toEqual(await annas());
      });
      // A refusal of the first send alone is not reported, since 🔥 has already replaced 👍 for the
      // user.
      expect(anna.hooks.reactionTakenBack).toHaveBeenCalledTimes(second === "refused" ? 1 : 0);
    },
  );

  it("is sent again when the answer was lost, since the others may have it", async () => {
    const { react, send, annas, boriss } = await setUp();
    const usual = send.getMockImplementation()!;
    // The message gets through and then the call fails, as when the connection drops before the
    // answer.
    send.mockImplementationOnce(async (request) => {
      await usual(request);
      throw new HubDisconnectedError();
    });
    await react("👍");
    waitOut();
    await until(() => expect(send).toHaveBeenCalledOnce());
    // The debounce timer has fired, so the one left is the pause before the repeat. Advanced
    // before it is set, the clock would pass it by.
    await until(() => expect(vi.getTimerCount()).toBe(1));
    vi.advanceTimersByTime(2000);
    await until(() => expect(send).toHaveBeenCalledTimes(2));
    await until(async () => expect(await boriss()).toEqual(await annas()));
    expect(await annas()).toMatchObject({ emoji: ["👍"] });
  });

  it.each([
    ["is sent after the next start", undefined, "👍"],
    ["gives way to a later one from another device", "🔥", "🙂"],
  ])("stays when the chat stops during the wait, and %s", async (_, later, boriss) => {
    // The rest object keeps the helper boriss reachable, as the parameter of that name holds the
    // expected emoji.
    const { anna, react, annas, ...boris } = await setUp();
    await react("👍");
    anna.protocol.stop();
    expect(vi.getTimerCount()).toBe(0);
    const shown = await annas();
    expect(shown).toMatchObject({ emoji: ["👍"] });
    // Stands for the other device: a later time in Anna's storage makes resumeReactions drop the
    // draft. Boris never gets this row, so he keeps 🙂.
    if (shown && later)
      await anna.writer.applyReaction({ ...shown, emoji: [later], reactedAt: shown.reactedAt + 1 });

    anna.protocol.start(anna.channel);
    anna.protocol.onDrainComplete();
    await until(async () => expect(await anna.db.unsentReactions()).toHaveLength(later ? 0 : 1));
    waitOut();
    await until(async () => {
      expect(await boris.boriss()).toMatchObject({ emoji: [boriss] });
      expect(await anna.db.unsentReactions()).toEqual([]);
    });
  });
});
