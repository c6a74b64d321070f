import { expect, it, vi } from "vitest";
import {
  chats,
  holdNext,
  incoming,
  receive,
  storeHistory,
  withFreshHistory,
} from "../../../tests/support/chatHistory";
import { clearActiveAccount } from "../../session/account/accountScope";
import { beginStay, endStay } from "../../session/account/stay";
import { useReactionsStore } from "../chatData";
import { chatDbHandle, closeDb } from "../db/handle";
import { emptyChatMemoryState } from "./chatState";

withFreshHistory();

const listed = () => Object.keys(chats().conversations);

it("reads the list once, however many ask", async () => {
  await storeHistory(1);
  await chats().clear({ keepDisk: true });
  const read = vi.spyOn(await chatDbHandle(), "getConversations");
  await Promise.all([chats().hydrate(), chats().hydrate()]);
  await chats().hydrate();
  expect([listed(), chats().messages, read.mock.calls.length]).toEqual([["chat"], {}, 1]);
});

it("counts as hydrated, with no conversations, when the database does not open", async () => {
  await storeHistory(1);
  await clearActiveAccount();
  await closeDb();
  await chats().rehydrate();
  expect([chats().hydrated, listed()]).toEqual([true, []]);
});

it("drops the list that was being read when the database was replaced", async () => {
  await storeHistory(1);
  const list = await holdNext("getConversations");
  const before = chats().rehydrate();
  await list.read;
  await (await chatDbHandle()).wipeChatDb();
  chats().setE2eeState("this-device");
  const after = chats().rehydrate();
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
  await Promise.all([receive(incoming(1)), chats().clear({ keepDisk })]);
  expect(chats()).toEqual({ ...chats(), ...emptyChatMemoryState() });
  expect(useReactionsStore.getState().byConv).toEqual({});

  await chats().hydrate();
  expect(listed()).toEqual(onDisk);
});

it("reads no list between sign-out and sign-in, which the next user would get", async () => {
  await storeHistory(1);
  endStay();
  await chats().clear({ keepDisk: true });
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
  expect([chats().messages, chats().hasMore]).toEqual([{ new: [] }, { new: false }]);
  expect(chats().conversations).toMatchObject({ chat: { peerUserId: "anna" }, new: { peerUserId: "boris" } });
});
