/*
 * Checks the pin rules on small fixed lists: merging and ordering for the bar, and who may unpin
 * for everyone.
 */
import { expect, it } from "vitest";
import type { PinScope } from "../../wire/chat";
import { canPinForAll, pinnedBarItems, removableScopes } from "./pinRules";

it("merges a message's live pins and puts the newest first", () => {
  const pin = (msgId: string, scope: PinScope, pinnedAt: number, expiresAt?: number) => {
    return { senderId: "anna", msgId, scope, pinnedById: "", pinnedAt, expiresAt };
  };
  // The clock below stands at 100. The "all" pin of "older" expires at exactly 100 and has lapsed,
  // while its "self" pin lasts until 101. "absent" is turned away by the callback.
  const pins = [
    pin("older", "self", 5, 101),
    pin("both", "self", 1),
    pin("both", "all", 7),
    pin("older", "all", 9, 100),
    pin("absent", "all", 9),
  ];
  expect(pinnedBarItems(pins, (key) => key !== "anna:absent", 100)).toEqual([
    { senderId: "anna", msgId: "both", scopes: ["self", "all"], pinnedAt: 7 },
    { senderId: "anna", msgId: "older", scopes: ["self"], pinnedAt: 5 },
  ]);
});

it.each([
  ["direct", "stranger", ["all", "self"]],
  ["group", "boss", ["all", "self"]],
  ["group", "stranger", ["self"]],
] as const)("in a %s chat a %s may unpin %j", (type, userId, scopes) => {
  // Only boss is listed, so the stranger's result depends on the chat type alone.
  const members = [{ userId: "boss", displayName: "", role: "admin" as const }];
  expect(removableScopes(["all", "self"], canPinForAll({ type, members }, userId))).toEqual(scopes);
});
