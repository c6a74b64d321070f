/*
 * Follows a reaction from the writer into memory, where it is taken in if its conversation is
 * loaded or loading. Reads of the database are counted, held back or made to fail, which brings
 * about the overlaps between a load and a commit.
 */
import { expect, it, vi } from "vitest";
import { chats, holdNext, storeHistory, withFreshHistory } from "../../../tests/support/chatHistory";
import { useReactionsStore } from "../chatData";
import { chatDbHandle } from "../db/handle";

withFreshHistory();

const reactions = useReactionsStore.getState;
const shown = () =>
  reactions().byConv.chat?.["anna:m1"]?.map(({ reactorId, emoji }) => reactorId + emoji.join(""));

function react(reactorId: string, reactedAt: number, emoji: string[], force = false) {
  const target = { conversationId: "chat", targetSenderId: "anna", targetMsgId: "m1" };
  return reactions().apply({ ...target, reactorId, reactedAt, emoji }, force);
}

it("loads a conversation once, and follows its commits from then on", async () => {
  await react("boris", 1, ["👍"]);
  expect(reactions().byConv).toEqual({});
  const read = vi.spyOn(await chatDbHandle(), "getReactions");
  // The two parallel loads share one read, and the one after them finds the rows in memory, hence
  // a single call.
  await Promise.all([reactions().load("chat"), reactions().load("chat")]);
  await reactions().load("chat");
  await react("vera", 5, ["😂"]);
  expect([shown(), read.mock.calls.length]).toEqual([["boris👍", "vera😂"], 1]);

  const before = reactions();
  await react("vera", 4, ["😢"]);
  // The older row is refused without a new state object, so identity proves that nothing was set.
  expect(reactions()).toBe(before);
  await react("vera", 4, ["😢"], true);
  await react("boris", 2, []);
  expect(shown()).toEqual(["vera😢"]);
});

it("shows the reactions that were committed while it was loading", async () => {
  await react("boris", 1, ["👍"]);
  await react("vera", 5, ["😂"]);
  const rows = await holdNext("getReactions");
  const loaded = reactions().load("chat");
  await rows.read;
  // The held rows have boris at 1 and vera at 5. Replayed over them, gleb is added, boris is
  // withdrawn, and the row of vera with time 2 is refused as older.
  await Promise.all([react("gleb", 6, ["🙏"]), react("boris", 7, []), react("vera", 2, ["😢"])]);
  rows.release();
  await loaded;
  expect(shown()).toEqual(["vera😂", "gleb🙏"]);
});

// Both cases remove the entry of the running load, by which the read sees on its return that its
// rows are no longer wanted.
it.each([
  ["the history was cleared", () => chats().clearHistory("chat")],
  ["the user signed out", () => chats().clear({ keepDisk: true })],
])("drops what it was loading when %s", async (_, overtake) => {
  await storeHistory(1);
  await react("boris", 1, ["👍"]);
  const rows = await holdNext("getReactions");
  const loaded = reactions().load("chat");
  await rows.read;
  await overtake();
  rows.release();
  await loaded;
  expect(reactions().byConv).toEqual({});
});

it("reads again after a load that failed", async () => {
  await react("boris", 1, ["👍"]);
  vi.spyOn(await chatDbHandle(), "getReactions").mockRejectedValueOnce(new Error("locked"));
  // The failed load resolves all the same and drops its entry, which lets the next call start a
  // new read.
  await reactions().load("chat");
  expect(reactions().byConv).toEqual({});
  await reactions().load("chat");
  expect(shown()).toEqual(["boris👍"]);
});
