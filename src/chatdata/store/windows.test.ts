/*
 * Checks how windows of messages open, page, jump and stay in step with the database while other
 * changes overtake them. Most tests store a numbered history, act through the store and compare
 * the times shown with a range. For a race, `holdNext` holds back one read: the test waits for
 * `read`, makes its change, then calls `release` and awaits the action. The expected ranges follow
 * from pages of 30 messages, and from 30 on either side of a jump's target.
 */
import { describe, expect, it, vi } from "vitest";
import {
  annas,
  chats,
  holdNext,
  incoming,
  range,
  receive,
  send,
  shown,
  shownTimes,
  storeHistory,
  withFreshHistory,
} from "../../../tests/support/chatHistory";
import { aDescriptor } from "../../../tests/support/messages";
import { announceConnection } from "../../foundation/onReturn";
import { chatWriter } from "../chatData";
import { chatDbHandle } from "../db/handle";

withFreshHistory();

describe("paging", () => {
  it("opens with the newest page, read once, and pages back to the beginning", async () => {
    await storeHistory(65);
    const read = vi.spyOn(await chatDbHandle(), "getRecentMessages");
    // Two openings at once and one afterwards have to share a single read. Of 65 messages the
    // newest 30 are 36 to 65.
    await Promise.all([chats().hydrateConversation("chat"), chats().hydrateConversation("chat")]);
    await chats().hydrateConversation("chat");
    expect([shownTimes(), chats().hasMore.chat, read.mock.calls.length]).toEqual([range(36, 65), true, 1]);

    // Two requests at once must add one page, 6 to 35, not two.
    await Promise.all([chats().loadOlderMessages("chat"), chats().loadOlderMessages("chat")]);
    expect(shownTimes()).toEqual(range(6, 65));
    // Only 1 to 5 are left, less than a full page, which tells that the beginning is reached.
    await chats().loadOlderMessages("chat");
    expect([shownTimes(), chats().hasMore.chat]).toEqual([range(1, 65), false]);
  });

  it("keeps what arrives while the first page is on its way", async () => {
    await storeHistory(2);
    const page = await holdNext("getRecentMessages");
    const opened = chats().hydrateConversation("chat");
    await page.read;
    // Message 3 is committed after the page was read, so the page lacks it and must be merged with
    // the window, not replace it.
    await receive(incoming(3));
    page.release();
    await opened;
    expect(shownTimes()).toEqual([1, 2, 3]);
  });

  it("keeps the first messages that move into the chat while its page is on its way", async () => {
    const first = { msgId: "1", conversationId: "draft:vera", senderId: "me", body: "hello", sentAt: 1 };
    await chats().appendOutgoing(first);
    const vera = { id: "chat", conversationType: "direct", peerUserId: "vera", createdAt: "" };
    await chats().mergeServerConversations([vera]);
    const page = await holdNext("getRecentMessages");
    const opened = chats().hydrateConversation("chat");
    await page.read;
    // Moves the message from the draft into the chat. The held page was read while the message was
    // still in the draft, so it comes back without it.
    await chats().ensureDirectConversation("chat", "vera");
    page.release();
    await opened;
    expect(shown()).toMatchObject([{ msgId: "1" }]);
  });

  it("keeps the end of a download, and of an upload, that came while a page was on its way", async () => {
    const photo = aDescriptor("photo");
    await receive(incoming(1, { kind: "media", media: photo, mediaState: "downloading" }));
    await chats().appendOutgoing({
      msgId: "own",
      conversationId: "chat",
      senderId: "me",
      body: "",
      sentAt: 2,
      kind: "media",
      pendingMediaKind: "photo",
    });
    await chats().rehydrate();
    const opened = chats().hydrateConversation("chat");
    // Neither change is awaited, and both are made while the page is being opened, so the page may
    // carry the older state of the media.
    chats().setMediaState("chat", "anna", "m1", "downloaded", "/file");
    chats().attachMediaMeta("own", photo);
    await opened;
    expect(shown()[0]).toMatchObject({ mediaState: "downloaded", mediaPath: "/file" });
    // The upload's end was not awaited, so the test polls until it shows.
    await expect.poll(() => shown()[1]?.media).toEqual(photo);
  });

  // Clearing leaves an empty window and removal leaves none, and `shown()` has to be empty in
  // either case.
  it.each([
    ["its history is cleared", () => chats().clearHistory("chat")],
    ["the conversation is removed", () => chats().removeConversation("chat")],
    ["the user signs out", () => chats().clear({ keepDisk: true })],
  ])("drops a page that was read before %s", async (_, overtake) => {
    await storeHistory(2);
    const page = await holdNext("getRecentMessages");
    const opened = chats().hydrateConversation("chat");
    await page.read;
    await overtake();
    page.release();
    await opened;
    expect(shown()).toEqual([]);
  });

  it("reads each page again that could not be read, and takes none for the end", async () => {
    // One more than a page, so message 1 stays unread after the first page and shows whether a
    // failed read was mistaken for the end.
    await storeHistory(31);
    const db = await chatDbHandle();
    // Rejects one call only, so the repeated read gets through.
    vi.spyOn(db, "getRecentMessages").mockRejectedValueOnce(new Error("locked"));
    await chats().hydrateConversation("chat");
    // No entry at all, since an empty window would look like a conversation that has been read and
    // has no messages.
    expect(chats().messages).toEqual({});
    // The return of the connection is what sets off the second try.
    announceConnection();
    await expect.poll(shownTimes).toEqual(range(2, 31));

    vi.spyOn(db, "getMessagesBefore").mockRejectedValueOnce(new Error("locked"));
    await chats().loadOlderMessages("chat");
    // `hasMore` must stay true after the failure, or message 1 could not be reached any more.
    expect([shownTimes(), chats().hasMore.chat]).toEqual([range(2, 31), true]);
    announceConnection();
    await expect.poll(shownTimes).toEqual(range(1, 31));
  });

  it("leaves no gap behind a latecomer that is older than the window", async () => {
    await storeHistory(40);
    await chats().hydrateConversation("chat");
    // The window is 11 to 40, so a message of time 0 is left out for now. Were it put in front,
    // the next older page would be sought before 0, and 1 to 10 would be missing.
    await receive(incoming(0));
    await chats().loadOlderMessages("chat");
    expect(shownTimes()).toEqual(range(0, 40));
  });
});

describe("a jump", () => {
  it("detaches the window, and newer pages attach it again with all that came meanwhile", async () => {
    await storeHistory(100);
    // Shows 30 messages on either side of 35, with more to read in both directions.
    expect(await chats().jumpToMessage("chat", annas(35))).toBe("shown");
    // Goes to the tail: it must not show behind 65 while 66 to 100 are unread.
    await receive(incoming(101));
    expect([shownTimes(), chats().hasMore.chat, chats().hasNewer.chat]).toEqual([range(5, 65), true, true]);

    // Again two requests for one page, 66 to 95. The window stays detached because 96 to 100 are
    // still to come.
    await Promise.all([chats().loadNewerMessages("chat"), chats().loadNewerMessages("chat")]);
    expect([shownTimes(), chats().hasNewer.chat]).toEqual([range(5, 95), true]);

    const lastPage = await holdNext("getMessagesAfter");
    const paged = chats().loadNewerMessages("chat");
    await lastPage.read;
    // Arrives while the last page is held, so the window is still detached and 102 has to come in
    // through the tail.
    await receive(incoming(102));
    lastPage.release();
    await paged;
    // By now the window is attached, and 103 goes straight into it.
    await receive(incoming(103));
    // Paging to the end is not a jump to the latest, so no count is raised.
    expect([shownTimes(), chats().hasNewer.chat, chats().latestJumps]).toEqual([range(5, 103), false, {}]);
  });

  it("does not bring back a message that was removed while the window was detached", async () => {
    await storeHistory(40);
    await chats().jumpToMessage("chat", annas(1));
    // The window is 1 to 31, so 41 waits in the tail. The removal has to take it out there too, or
    // the jump would attach it again.
    await receive(incoming(41));
    await chats().removeMessageLocal("chat", "anna", "m41");
    await chats().jumpToLatest("chat");
    expect(shownTimes()).toEqual(range(11, 40));
  });

  it("is overtaken by a later one, even by one that needs no read", async () => {
    await storeHistory(100);
    // Both are started without waiting, so that the jump to 99 overtakes them.
    const first = [chats().jumpToLatest("chat"), chats().jumpToMessage("chat", annas(1))];
    expect(await chats().jumpToMessage("chat", annas(99))).toBe("shown");
    // The jump to 99 has left 69 to 100 in the window, so 80 needs no read, and yet it must make
    // the jump to 2 stale.
    const second = [chats().jumpToMessage("chat", annas(2)), chats().jumpToMessage("chat", annas(80))];

    expect(await Promise.all([...first, ...second])).toEqual([undefined, "stale", "stale", "shown"]);
    // The jump to the latest that was overtaken must not have raised the count either.
    expect([shownTimes(), chats().hasNewer.chat, chats().latestJumps]).toEqual([range(69, 100), false, {}]);
  });

  it("is not undone by a first page that was asked for after it", async () => {
    await storeHistory(100);
    const page = await holdNext("getRecentMessages");
    const jumped = chats().jumpToMessage("chat", annas(1));
    const opened = chats().hydrateConversation("chat");
    // The jump has to finish while the first page is still held, so it cannot depend on that read.
    // Once released, the page with 71 to 100 must not replace 1 to 31.
    await jumped;
    page.release();
    await opened;
    expect(shownTimes()).toEqual(range(1, 31));
  });

  it("to a message that is not there leaves the newest page rather than a blank", async () => {
    await storeHistory(3);
    // Not awaited, so the jump overtakes the opening. Finding nothing, the jump must still see to
    // it that the newest page is shown.
    void chats().hydrateConversation("chat");
    expect(await chats().jumpToMessage("chat", annas(9))).toBe("notFound");
    await expect.poll(shownTimes).toEqual([1, 2, 3]);
  });

  it("to the latest follows a message sent from a detached window", async () => {
    await storeHistory(40);
    await chats().jumpToMessage("chat", annas(1));
    // The window is 1 to 31 and 41 lies beyond it, so the sending itself starts the jump. The
    // newest 30 are then 12 to 41, and the count rises once, not twice.
    await send("mine", 41);
    await expect.poll(shownTimes).toEqual(range(12, 41));
    expect([chats().hasNewer.chat, chats().latestJumps.chat]).toEqual([false, 1]);
  });
});

it("finds the first unread message by the unread count", async () => {
  await storeHistory(5);
  await send("mine", 6);
  // Of 1 to 5, the messages 4 and 5 remain unread. The user's own message at 6 is not counted, and
  // must be passed over when the first unread one is sought.
  expect(await chats().markReadUpTo("chat", 3)).toBe(2);
  expect(await chats().firstUnreadOf("chat")).toEqual({ ...annas(4), sentAt: 4 });
  expect(await chats().markReadUpTo("chat", 6)).toBe(0);
  expect(await chats().firstUnreadOf("chat")).toBeUndefined();
});

it("counts a message that is still being written when it looks for the first unread one", async () => {
  await storeHistory(1);
  // Both start together, so the search must not run on a count and a history that disagree about
  // message 2.
  const [, first] = await Promise.all([receive(incoming(2)), chats().firstUnreadOf("chat")]);
  expect(first).toMatchObject(annas(1));
});

it("keeps the parts of a long text in order while the server stamps them, on screen and on disk", async () => {
  await storeHistory(1);
  await chats().hydrateConversation("chat");
  for (const [index, msgId] of ["a", "b", "c"].entries()) {
    const part = { msgId, conversationId: "chat", senderId: "me", body: msgId, groupId: "long" };
    // The three parts get the times 10, 11 and 12, and the other message comes after them at 20.
    await chats().appendOutgoing({ ...part, sentAt: 10 + index });
  }
  await send("other", 20);

  // Only the first part is stamped. If the others kept 11 and 12, they would stand before it, so
  // they move to 100 too and the message at 20 ends up ahead of all three.
  await chatWriter.setStatus({ status: "sent", msgId: "a", serverId: "sa", sentAt: 100 });

  const stored = await (await chatDbHandle()).getRecentMessages("chat", 10);
  expect(shown().map(({ msgId }) => msgId)).toEqual(["m1", "other", "a", "b", "c"]);
  // The window and the database shift the parts separately, so the times are compared as well as
  // the order.
  expect(stored.map(({ msgId, sentAt }) => ({ msgId, sentAt }))).toEqual(
    shown().map(({ msgId, sentAt }) => ({ msgId, sentAt })),
  );
});
