/*
 * Checks the deletion of messages and the choice of reactions against fakes passed in as ports, so
 * that no real store, queue or server takes part. `setUp` builds the message actions around one
 * chat and hands back the mocks, while the reaction cases make their own ports and collect what is
 * sent in an array.
 */
import { describe, expect, it, vi } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { createMessageActions } from "./messageActions";
import { createReactionActions } from "./reactionActions";

/**
 * Without `fields` the chat is unknown, while `{}` gives a known direct chat that has no peer.
 */
function setUp(fields?: Partial<ConversationMeta>) {
  const blank = {
    id: "chat",
    type: "direct",
    lastMessageAt: 0,
    lastMessagePreview: "",
    unreadCount: 0,
  } as const;
  const removeMessageLocal = vi.fn(async () => undefined);
  // Never settles, so a deletion that waited for it would hang until the test times out.
  const cancelQueued = vi.fn(() => new Promise<void>(() => undefined));
  const sendDelete = vi.fn(async () => undefined);
  const actions = createMessageActions({
    memory: () => ({ removeMessageLocal }),
    conversation: () => fields && { ...blank, ...fields },
    myUserId: () => "me",
    cancelQueued,
    sendDelete,
  });
  return { actions, removeMessageLocal, cancelQueued, sendDelete };
}

describe("deleting a message", () => {
  // The last column serves twice, as the expected result and, turned into 1 or 0, as the number of
  // deletions sent.
  it.each([
    ["a direct chat", { peerUserId: "anna" }, true],
    ["a group", { type: "group" }, true],
    ["a direct chat without a peer", {}, false],
    ["an unknown chat", undefined, false],
  ] as const)("for all in %s", async (_, conversation, isSent) => {
    const { actions, sendDelete } = setUp(conversation);
    expect(await actions.deleteForAll("chat", aMessage("m1"))).toBe(isSent);
    expect(sendDelete).toHaveBeenCalledTimes(Number(isSent));
  });

  it("for oneself stops an own upload without waiting for it, and nobody else's of the same id", async () => {
    const { actions, cancelQueued, removeMessageLocal } = setUp();
    await actions.deleteForMe("chat", aMessage("m1"));
    expect(cancelQueued).not.toHaveBeenCalled();

    await actions.deleteForMe("chat", aMessage("m1", { senderId: "me", mediaPath: "/photo" }));
    expect(cancelQueued).toHaveBeenCalledWith("m1");
    // The thumbnail path is passed too, as `undefined`, which this matcher treats like a missing
    // key.
    expect(removeMessageLocal).toHaveBeenLastCalledWith("chat", "me", "m1", { mediaPath: "/photo" });
  });
});

// The last column lists the sets sent: `[[]]` is one sending of an empty set, which withdraws the
// reaction, while `[]` means that nothing was sent.
it.each([
  ["the user's own emoji withdraws it", "👍", "received", [[]]],
  ["somebody else's emoji replaces the user's", "😂", "received", [["😂"]]],
  ["a message that has not been sent does nothing", "😂", "queued", []],
] as const)("a reaction with %s", (_, emoji, status, expected) => {
  const target = { conversationId: "chat", targetSenderId: "anna", targetMsgId: "m1", reactedAt: 1 };
  const rows = [
    { ...target, reactorId: "anna", emoji: ["😂"] },
    { ...target, reactorId: "me", emoji: ["👍"] },
  ];
  const sent: string[][] = [];
  const { react } = createReactionActions({
    rowsOf: () => ({ "anna:m1": rows }),
    myUserId: () => "me",
    send: async (_chat, _peer, _target, set) => void sent.push(set),
  });
  react("chat", null, aMessage("m1", { status }), emoji);
  // Nothing is awaited before this, so `react` has to call `send` before it returns.
  expect(sent).toEqual(expected);
});
