/*
 * Checks the order of messages and how pages and tails join a window, on small hand-made lists
 * that are compared as strings of ids.
 */
import { expect, it } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import type { ChatMessage } from "../model/message";
import { attachTail, insertByTime, mergeByTime, mergeWindow } from "./messageOrder";

const at = (msgId: string, sentAt: number, dbId?: number) => aMessage(msgId, { sentAt, dbId });
const ids = (window: ChatMessage[]) => window.map(({ msgId }) => msgId).join(" ");

it("orders by time, then by row id, the unsaved last and in the order of their arrival", () => {
  const arrivals = [
    at("unsaved1", 5),
    at("late", 6, 1),
    at("row9", 5, 9),
    at("unsaved2", 5),
    at("row2", 5, 2),
  ];
  // Rows 2 and 9 lead at time 5, the unsaved count as row Infinity, and "late" comes last by its
  // time 6 despite row 1.
  const expected = "row2 row9 unsaved1 unsaved2 late";
  expect(ids(arrivals.reduce<ChatMessage[]>(insertByTime, []))).toBe(expected);
  expect(ids(mergeByTime([], arrivals))).toBe(expected);
  expect(ids(mergeByTime(arrivals.slice(0, 2), arrivals.slice(2)))).toBe(expected);
});

it("knows a message by either of its identities, and keeps the window's copy", () => {
  const window = [aMessage("decrypted", { serverId: "s1" }), aMessage("own")];
  // The first is known by its server id, the second by sender and message id. With nothing to add,
  // the same array must come back.
  expect(mergeWindow(window, [aMessage("s1", { serverId: "s1" }), aMessage("own", { serverId: "s2" })])).toBe(
    window,
  );

  const sameIdOfAnother = aMessage("own", { senderId: "boris" });
  // Another sender makes it a new message, but its second copy is dropped.
  expect(mergeWindow(window, [sameIdOfAnother, sameIdOfAnother])).toEqual([...window, sameIdOfAnother]);
});

it("attaches of a tail only what does not lie before the window", () => {
  const tail = [at("new", 9), at("old", 1), at("b", 7)];
  // "old" at 1 lies before "a" at 5 and is left out, and "b" is held already. An empty window has
  // no such limit.
  expect(ids(attachTail([at("a", 5), at("b", 7)], tail))).toBe("a b new");
  expect(ids(attachTail([], tail))).toBe("old b new");
});
