/*
 * Checks how the chat store is filled from the database and emptied again, with emphasis on reads
 * that overlap with other events. Most cases put history on disk, clear the store with `keepDisk`,
 * and look at what `hydrate` brings back. Where the order matters, a database read is held open,
 * something else happens, and the read is then released. The last case covers the window of a
 * newly created direct conversation.
 */
import { expect, it, vi } from "vitest";
import {
  chats,
  holdNext,
  incoming,
  receive,
  storeHistory,
  withFreshHistory,
} from "../../../tests/support/chatHistory";
import { announceConnection } from "../../foundation/onReturn";
import { setActiveAccount } from "../../session/account/accountScope";
import { beginStay, endStay } from "../../session/account/stay";
import { useReactionsStore } from "../chatData";
import { chatDbHandle, closeDb } from "../db/handle";
import { emptyChatMemoryState } from "./chatState";

withFreshHistory();

/**
 * The ids that the store knows, which can differ from what is on disk.
 */
const listed = () => Object.keys(chats().conversations);

it("reads the list once, however many ask", async () => {
  await storeHistory(1);
  await chats().clear({ keepDisk: true });
  const read = vi.spyOn(await chatDbHandle(), "getConversations");
  // These two calls share one read in progress; the third finds the store hydrated and returns at
  // once.
  await Promise.all([chats().hydrate(), chats().hydrate()]);
  await chats().hydrate();
  expect([listed(), chats().messages, read.mock.calls.length]).toEqual([["chat"], {}, 1]);
});

it("does not take a list that could not be read for an empty one, and reads it again", async () => {
  await storeHistory(1);
  await chats().clear({ keepDisk: true });
  // Only the next read fails, so the repeated one can succeed.
  vi.spyOn(await chatDbHandle(), "getConversations").mockRejectedValueOnce(new Error("locked"));
  await chats().hydrate();
  expect([chats().hydrated, listed()]).toEqual([false, []]);

  // The failed read left a retry waiting, which the returning connection sets off. It runs in the
  // background, hence the poll.
  announceConnection();
  await expect.poll(() => [chats().hydrated, listed()]).toEqual([true, ["chat"]]);
});

it("knows its conversations while it reads them anew, for what arrives meanwhile", async () => {
  await storeHistory(1);
  const list = await holdNext("getConversations");
  const reading = chats().rehydrate();
  await list.read;
  // Taken while the read is still held open, when `hydrated` is already false but the old
  // conversations must remain.
  const meanwhile = [chats().hydrated, listed()];
  list.release();
  await reading;
  expect(meanwhile).toEqual([false, ["chat"]]);
});

it("remembers that the server's list has been taken in, for this account alone", async () => {
  chats().noteListed();
  // Clearing resets `everListed` in memory, so the true value below can only come from the
  // database.
  await chats().clear({ keepDisk: true });
  await chats().hydrate();
  expect(chats().everListed).toBe(true);

  await chats().clear({ keepDisk: true });
  await closeDb();
  await setActiveAccount("another");
  await chats().hydrate();
  expect(chats().everListed).toBe(false);
});

it("drops the list that was being read when the database was replaced", async () => {
  await storeHistory(1);
  const list = await holdNext("getConversations");
  // This read starts before the wipe, so its rows still hold the old chat and must not reach the
  // store.
  const before = chats().rehydrate();
  await list.read;
  await (await chatDbHandle()).wipeChatDb();
  // `rehydrate` resets the history but not the encryption state, which the last check confirms.
  chats().setE2eeState("this-device");
  const after = chats().rehydrate();
  // The second `rehydrate` waits for the overtaken read, so awaiting it before this release would
  // hang.
  list.release();
  await Promise.all([before, after]);
  expect([chats().hydrated, listed(), chats().e2eeState]).toEqual([true, [], "this-device"]);
});

it.each([
  [true, ["chat"]],
  [false, []],
])("is empty after a sign-out (keepDisk %s) that writes were still queued for", async (keepDisk, onDisk) => {
  await useReactionsStore.getState().load("chat");
  chats().setE2eeState("this-device");
  // Both start without an await between them, so the message's write is still pending when the
  // sign-out begins.
  await Promise.all([receive(incoming(1)), chats().clear({ keepDisk })]);
  // Spreading the store into the expected value makes its actions match themselves, so only the
  // state fields are really compared.
  expect(chats()).toEqual({ ...chats(), ...emptyChatMemoryState() });
  expect(useReactionsStore.getState().byConv).toEqual({});

  await chats().hydrate();
  expect(listed()).toEqual(onDisk);
});

it("reads no list between sign-out and sign-in, which the next user would get", async () => {
  await storeHistory(1);
  endStay();
  await chats().clear({ keepDisk: true });
  // The rows are still on disk, but `hydrate` returns early because the stay is over.
  await chats().hydrate();
  expect([chats().hydrated, listed()]).toEqual([false, []]);

  beginStay("me");
  await chats().hydrate();
  expect(listed()).toEqual(["chat"]);
});

it("opens a direct conversation that it creates with an empty window, and no other", async () => {
  await storeHistory(1);
  await chats().ensureDirectConversation("chat", "anna");
  await chats().ensureDirectConversation("new", "boris");
  // The existing chat gets no window, since an empty one would hide its stored message.
  expect([chats().messages, chats().hasMore]).toEqual([{ new: [] }, { new: false }]);
  expect(chats().conversations).toMatchObject({ chat: { peerUserId: "anna" }, new: { peerUserId: "boris" } });
});
