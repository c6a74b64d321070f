/*
 * Checks the three pure rules behind the thread's message actions: which entries a menu has, where
 * the menu stands, and how tapping a row changes the forward selection. Nothing is rendered; each
 * table row feeds plain values to a function and compares the result.
 */
import { describe, expect, it } from "vitest";
import { aMessage, asMedia } from "../../../tests/support/messages";
import { addrKey, type ChatMessage } from "../../chatdata/model/message";
import { actionMenuTop } from "./actionMenuTop";
import { toggleForwardSelection } from "./forwardSelection";
import { type MenuFacts, messageMenuEntries } from "./messageMenuRules";

describe("a message's menu", () => {
  // The baseline for each row below. A row names only the facts that differ from it.
  const usual: MenuFacts = {
    myUserId: "me",
    inGroup: false,
    readOnly: false,
    pin: "none",
  };
  const own = { senderId: "me", status: "sent" } as const;
  const place = { kind: "location", body: "", location: { lat: 1, lon: 2 } } as const;

  // The columns are a title, message fields, facts and the expected entries. The entries are
  // joined into one string, so a row checks their order as well as their presence.
  it.each<[string, Partial<ChatMessage>, Partial<MenuFacts>, string]>([
    ["a peer's text", {}, {}, "reply pin copy forward deleteForMe report"],
    [
      "an own text in a group",
      own,
      { inGroup: true },
      "reply whoRead pin copy forward edit deleteForAll deleteForMe",
    ],
    [
      "an own text in a read-only thread",
      own,
      { readOnly: true, pin: "removable" },
      "unpin copy forward deleteForMe",
    ],
    [
      "an own forward that an admin has pinned",
      { ...own, forwardedFrom: { sentAt: 1 } },
      { pin: "fixed" },
      "reply copy forward deleteForAll deleteForMe",
    ],
    ["a text on its way", { ...own, status: "sending" }, {}, "copy"],
    ["a queued text", { ...own, status: "queued" }, {}, "reply copy edit cancelSend deleteForMe"],
    ["a photo on its way", { ...own, ...asMedia("photo"), body: "", status: "sending" }, {}, "cancelSend"],
    [
      "a failed photo",
      { ...own, ...asMedia("photo"), body: "", status: "failed" },
      {},
      "reply retry cancelSend deleteForMe",
    ],
    ["a place", place, {}, "reply pin copyCoords forward deleteForMe report"],
    ["a message that could not be decrypted", { serverId: "m" }, {}, "reply requestAgain deleteForMe"],
    ["an own one of these", { ...own, serverId: "m" }, {}, "reply requestAgain deleteForMe"],
    ["a deleted message", { ...own, deleted: true }, { inGroup: true }, "deleteForMe"],
  ])("has the right entries for %s", (_, fields, facts, expected) => {
    // The row's fields are spread last, so a photo's empty body replaces "text".
    const message = aMessage("m", { body: "text", ...fields });
    expect(messageMenuEntries(message, { ...usual, ...facts }).join(" ")).toBe(expected);
  });

  // With these insets the top may range from 40 + 12 = 52 to 800 - 20 - 12 - height, which is 468
  // for a height of 300. A finger at 700 would put the menu at 712, so it goes above: 700 - 12 -
  // 300 = 388. A finger at 799 gives 487 above, which is cut to 468.
  it.each([
    ["under the finger", 100, 300, 112],
    ["above a finger near the bottom", 700, 300, 388],
    ["at the top when it fits neither under nor above", 400, 500, 52],
    ["at the top when it is taller than the screen", 400, 900, 52],
    ["clear of the bottom inset", 799, 300, 468],
  ])("stands %s", (_, anchorY, menuHeight, top) => {
    expect(actionMenuTop({ anchorY, menuHeight, screenHeight: 800, topInset: 40, bottomInset: 20 })).toBe(
      top,
    );
  });
});

describe("selecting for a forward", () => {
  // Each character becomes one message with that id, and "x" stands for a deleted one, which
  // cannot be forwarded.
  const row = (ids: string) => [...ids].map((id) => aMessage(id, { deleted: id === "x" }));

  // In the last row nine selected messages and two tapped ones make eleven; the cut to ten keeps
  // "a" and drops "b". For the lone "x" nothing forwardable is left, so the row counts as wholly
  // selected and removing it changes nothing.
  it.each([
    ["completes an album that is partly selected", "a", "abx", "ab"],
    ["takes out an album that is wholly selected", "abc", "abx", "c"],
    ["ignores a row with nothing to forward", "a", "x", "a"],
    ["stops at ten", "012345678", "ab", "012345678a"],
  ])("%s", (_, selected, tapped, expected) => {
    const before = new Map(row(selected).map((message) => [addrKey(message), message]));
    const after = toggleForwardSelection(before, row(tapped));
    expect([...after.keys()]).toEqual(row(expected).map(addrKey));
  });
});
