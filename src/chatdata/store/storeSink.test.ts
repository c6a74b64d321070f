/*
 * Runs the store, the writer and a test database together and checks what screens see after
 * writes, edits, deletions and failures. Most scenarios go through the store's actions or the
 * writer, look at the window and then compare it with the rows on disk, which has to wait until
 * the writer's queue is empty. Others count the updates that subscribers receive, follow media
 * files until they are gone, or make the database fail to see who learns of it and what is tried
 * again.
 */
import { describe, expect, it, vi } from "vitest";
import {
  annas,
  chats,
  incoming,
  range,
  receive,
  send,
  shown,
  shownTimes,
  updatesDuring,
  withFreshHistory,
} from "../../../tests/support/chatHistory";
import { aDescriptor, asMedia } from "../../../tests/support/messages";
import { announceConnection } from "../../foundation/onReturn";
import { exists } from "../../platform/files";
import { testPlatform } from "../../platform/testing";
import { beginStay } from "../../session/account/stay";
import { chatUpdateWrites, chatWriter } from "../chatData";
import { chatDbHandle } from "../db/handle";
import { mediaPathFor } from "../files/mediaDirectory";

withFreshHistory();

const ofAnna = (n: number) => ({ conversationId: "chat", senderId: "anna", targetMsgId: `m${n}` });

/** What screens see must be what a restart would show. */
async function expectMirrorOfDisk() {
  // Some changes show before they are written, so reading the rows any earlier could find the old
  // state.
  await chatWriter.idle();
  const db = await chatDbHandle();
  // A message that was never deleted may lack the flag on one side and have it as false on the
  // other.
  const plain = ({ deleted = false, ...message }) => ({ ...message, deleted });
  expect(shown().map(plain)).toEqual((await db.getRecentMessages("chat", 100)).map(plain));
  expect(chats().conversations.chat).toEqual(await db.getConversation("chat"));
}

async function receivePhoto(n: number): Promise<string> {
  const mediaPath = await mediaPathFor("chat", `m${n}`, "jpg");
  // The file has to exist for its later removal to prove anything, and the blob id below is what a
  // withdrawal by the server finds the message by.
  testPlatform.files.put(mediaPath, "photo");
  await receive(
    incoming(n, { ...asMedia("photo", { blobId: `blob${n}` }), mediaState: "downloaded", mediaPath }),
  );
  return mediaPath;
}

describe("incoming messages", () => {
  it("are one update for a whole batch, and leave other conversations' objects alone", async () => {
    await receive(incoming(99, { conversationId: "quiet" }));
    const before = chats();
    // Numbers run down from 50, so the batch arrives newest first. The first three, 50, 49 and 48,
    // go to "chat" and the other 47 to "busy".
    const batch = range(1, 50).map((n) => incoming(51 - n, { conversationId: n > 3 ? "busy" : "chat" }));
    expect(await updatesDuring(() => chatWriter.appendIncoming(batch, { pending: { busy: 7 } }))).toBe(1);

    expect([shownTimes(), chats().pendingIncoming]).toEqual([[48, 49, 50], { busy: 7 }]);
    expect(chats().conversations.busy?.unreadCount).toBe(47);
    // `toBe` compares identity: a new but equal object would make screens of an untouched
    // conversation render again.
    expect(chats().messages.quiet).toBe(before.messages.quiet);
    expect(chats().conversations.quiet).toBe(before.conversations.quiet);
  });

  it("of a suspicious time are marked, before and after the notice", async () => {
    // The notice names a user and no conversation, so the thread must first be tied to anna.
    await chats().ensureDirectConversation("chat", "anna");
    const at = Date.now();
    await receive(...[1, 2, 5].map((n) => incoming(n, { sentAt: at + n })));
    // Both ends belong to the window: m2 lies exactly on its start and m4 on its end, while m1 and
    // m5 fall just outside.
    const window = { from: at + 2, to: at + 4 };
    await chats().applyPeerSecurity({ userId: "anna", lineId: "line", body: "!", sentAt: at + 6, window });
    // m4 arrives after the notice, so it has to be marked on arrival, and it still takes its place
    // before m5 by time.
    await receive(incoming(4, { sentAt: at + 4 }));
    expect(shown().map((m) => m.msgId + (m.suspicious ? "?" : ""))).toEqual([
      "m1",
      "m2?",
      "m4?",
      "m5",
      "line",
    ]);
    await expectMirrorOfDisk();
  });
});

// These operations find nothing to change, so none may replace a field of the state, even with an
// equal value.
it.each([
  ["a repeated message", () => chatWriter.appendIncoming([incoming(1)], { pending: { chat: 1 } })],
  ["equal pending counts", () => chats().setPendingIncoming({ chat: 1 })],
  ["an outdated edit", () => chats().applyEdit({ ...ofAnna(1), body: "older", editedAt: 4 })],
  ["the deletion of an unknown message", () => chats().applyDelete(ofAnna(7))],
  ["the removal of an unknown message", () => chats().removeMessageLocal("chat", "anna", "m7")],
  ["a status for a peer's message", () => chatWriter.setStatus({ status: "failed", msgId: "m1" })],
  ["the deletion of unknown blobs", () => chats().applyMediaDeleted(["none"])],
  ["a flag that is off already", () => chats().setClosed("chat", false)],
])("subscribers hear nothing of %s", async (_, operation) => {
  await chatWriter.appendIncoming([incoming(1)], { pending: { chat: 1 } });
  // The edit time 5 is what makes the edit at 4 in the list above outdated.
  await chats().applyEdit({ ...ofAnna(1), body: "edited", editedAt: 5 });
  expect(await updatesDuring(operation)).toBe(0);
});

describe("an own message", () => {
  it("scrolls the thread, and moves to the server's time when it is sent", async () => {
    await receive(incoming(2));
    await send("mine", 1);
    await chatWriter.setStatus({ status: "queued", msgId: "mine" });
    // The own message stands after the peer's even before the server has given it a time, and
    // sending it has raised the thread's jump count to 1.
    expect([shown()[1]?.status, chats().latestJumps.chat]).toEqual(["queued", 1]);
    await chatWriter.setStatus({ status: "sent", msgId: "mine", serverId: "s-mine", sentAt: 3 });
    // The server's time 3 replaces the local one.
    expect(shownTimes()).toEqual([2, 3]);
    await expectMirrorOfDisk();
  });

  it("is not mistaken for a peer's that reuses its id", async () => {
    // A message id is unique only together with its sender, so changes addressed by the id alone
    // must look for the own message.
    await receive(incoming(1, { msgId: "mine" }));
    const [peers] = shown();
    const pending = { kind: "media", pendingMediaKind: "photo", mediaState: "local", body: "" } as const;
    await chats().appendOutgoing({
      ...pending,
      msgId: "mine",
      conversationId: "chat",
      senderId: "me",
      sentAt: 2,
    });
    // This shows at once and returns nothing to wait for; the comparison with the disk at the end
    // waits for its write.
    chats().attachMediaMeta("mine", aDescriptor("photo"));
    await chatWriter.setStatus({ status: "sent", msgId: "mine", serverId: "s-mine", sentAt: 3 });

    // The very same object proves that neither the descriptor nor the status touched the peer's
    // message.
    expect(shown()[0]).toBe(peers);
    expect(shown()[1]).toMatchObject({ status: "sent", ...asMedia("photo") });
    await expectMirrorOfDisk();
  });
});

it("mirrors edits, tombstones, late decryption, reports and removals as the database has them", async () => {
  // The fifth is a placeholder: its message id is still its server id, s5.
  await receive(...range(1, 4).map((n) => incoming(n)), incoming(5, { msgId: "s5" }));
  const entities = [{ type: "bold", offset: 0, length: 1 }];
  const franking = { v: 2, key: "key", commitment: "commitment", tag: "tag", bodyDigest: "digest" };
  await chats().applyEdit({ ...ofAnna(1), body: "bold", entities, editedAt: 10 });
  // An edit with an equal time is not outdated, so it applies and takes the entities of the first
  // one away.
  await chats().applyEdit({ ...ofAnna(1), body: "plain", editedAt: 10, franking });
  await chats().applyEdit({ ...ofAnna(2), body: "bold", entities, editedAt: 10 });
  await chats().applyDelete({ ...ofAnna(2), notice: "law" });
  // The second deletion carries no notice and must not erase "law". The edit after it comes too
  // late, although its time is newer.
  await chats().applyDelete(ofAnna(2));
  await chats().applyEdit({ ...ofAnna(2), body: "back again", editedAt: 20 });
  // m2 is deleted already and gets no report mark. m3 keeps 30, the time of its first report, when
  // 40 follows.
  await chats().markReported("chat", [annas(2), annas(3)], 30);
  await chats().markReported("chat", [annas(3)], 40);
  await chats().removeMessageLocal("chat", "anna", "m4");
  await chats().applyRetroDecrypt({
    ...asMedia("photo"),
    conversationId: "chat",
    serverId: "s5",
    msgId: "m5",
    body: "",
  });

  // `toMatchObject` also requires arrays of equal length, so four entries show that m4 is gone.
  expect(shown()).toMatchObject([
    { body: "plain", franking },
    { deleted: true, body: "", deletedNotice: "law" },
    { reportedAt: 30 },
    { msgId: "m5", mediaState: "missing" },
  ]);
  await expectMirrorOfDisk();
});

it("keeps a placeholder that turns out to repeat another message's address", async () => {
  await receive(incoming(1), incoming(2, { msgId: "s2" }));
  await chats().applyRetroDecrypt({
    conversationId: "chat",
    serverId: "s2",
    msgId: "m1",
    kind: "text",
    body: "again",
  });
  // Opened as m1 it would share sender and message id with the first message, and one address must
  // not stand for two messages, so it stays s2.
  expect(shown().map(({ msgId }) => msgId)).toEqual(["m1", "s2"]);
});

describe("media files", () => {
  it.each([
    ["deleted", () => chats().applyDelete(ofAnna(1))],
    ["removed", () => chats().removeMessageLocal("chat", "anna", "m1")],
    ["withdrawn by the server", () => chats().applyMediaDeleted(["blob1"])],
    ["cleared with the history", () => chats().clearHistory("chat")],
    ["removed with the conversation", () => chats().removeConversation("chat")],
  ])("go when their message is %s, though no window holds it", async (_, operation) => {
    const path = await receivePhoto(1);
    // Drops the windows, so the file's path can only come from the database.
    await chats().rehydrate();
    await operation();
    // The removal of a file is not awaited by the operation, hence the polling.
    await expect.poll(() => exists(path)).toBe(false);
  });

  it("show their state at once, keep the paths not given, and lose them with the blob", async () => {
    const mediaPath = await receivePhoto(1);
    chats().setMediaState("chat", "anna", "m1", "downloading", undefined, "/thumb");
    // No path is given this time, so the thumbnail from the call before has to survive. Nothing is
    // awaited before the check, because the state must show immediately.
    chats().setMediaState("chat", "anna", "m1", "failed");
    expect(shown()).toMatchObject([{ mediaState: "failed", mediaPath, mediaThumbPath: "/thumb" }]);
    // A patch grows from the patch before it and not from the message, so it lacks the `mediaPath`
    // that was never passed to `setMediaState`.
    expect(chats().mediaPatches).toEqual({
      "chat:anna:m1": { mediaState: "failed", mediaThumbPath: "/thumb" },
    });
    await expectMirrorOfDisk();

    await chatUpdateWrites().applyMediaDeleted(["blob1"], "unavailable");
    // The patch is replaced and not extended. If it kept "/thumb", the next page read would bring
    // back the path of a deleted file.
    expect(chats().mediaPatches).toEqual({ "chat:anna:m1": { mediaState: "unavailable" } });
    await expectMirrorOfDisk();
  });
});

describe("conversation events", () => {
  const meta = () => chats().conversations.chat;

  it("change the members and tell of it in the thread", async () => {
    await chats().upsertGroupConversation({ id: "chat", title: "Old" });
    await chats().hydrateConversation("chat");
    const names = { by: "Анна", who: "Борис" };
    // The first id is the member concerned and the second the one who acts; where they are equal,
    // the member has joined by link.
    await chats().applyParticipantChange("chat", "boris", "boris", "added", names, 1);
    await chats().applyParticipantChange("chat", "boris", "anna", "added", names, 2);
    await chats().applyParticipantChange("chat", "boris", "anna", "promoted", names, 3);
    // The second "added" must not list boris twice, and the promotion changes his role in place.
    expect(meta()?.members).toEqual([{ userId: "boris", displayName: "Борис", role: "admin" }]);
    await chats().applyParticipantChange("chat", "boris", "boris", "accountDeleted", names, 4);
    await chats().applyTitle("chat", "New", 5);

    expect(meta()).toMatchObject({ members: [], title: "New" });
    // Five events leave four lines: the deleted account takes boris out of the members without a
    // word in the thread.
    expect(shown().map(({ body }) => body)).toEqual([
      "Борис вступил(а) по ссылке",
      "Анна добавил(а) Борис",
      "Анна назначил(а) Борис админом",
      "Название изменено на «New»",
    ]);
  });

  it("set and clear columns, and never move a delivery mark back", async () => {
    await receive(incoming(1));
    const before = meta();
    // Called without an argument, it passes undefined for the first three, which clears them, and
    // false for the last.
    const setAll = (on?: true) =>
      Promise.all([
        chats().applyAvatar("chat", on && "avatar"),
        chats().setMuteUntil("chat", on && 5),
        chats().setPinnedAt("chat", on && 6),
        chats().setReadOnly("chat", on ?? false),
      ]);
    await setAll(true);
    expect(meta()).toEqual({ ...before, avatarId: "avatar", muteUntil: 5, pinnedAt: 6, readOnly: true });
    await setAll();
    await chats().setConversationOutbox("chat", 20);
    // The delivery mark 10 is behind the 20 already held and is ignored, while the read mark 15 of
    // the same call is taken.
    await chats().setConversationOutbox("chat", 10, 15);
    await chats().setStreakStyle("chat", "fire");

    const streak = { style: "fire", length: 0, best: 0 };
    expect(meta()).toEqual({ ...before, peerDeliveredUpTo: 20, peerReadUpTo: 15, streak });
    await expectMirrorOfDisk();
  });

  it("keep trying to mark a message that the server knows to be reported", async () => {
    await receive(incoming(1));
    // Only the first attempt fails, so the repeated one reaches the real database.
    vi.spyOn(await chatDbHandle(), "markMessagesReported").mockRejectedValueOnce(new Error("disk full"));
    await chats().markReported("chat", [annas(1)], 30);
    // The window is marked after the row and in the same queued job, so a failed write leaves
    // nothing shown.
    expect(shown()[0]?.reportedAt).toBeUndefined();
    // The return of the connection sets off what waits to be repeated.
    announceConnection();
    await chatWriter.idle();
    expect(shown()[0]?.reportedAt).toBe(30);
  });

  it("do not go on in the history of whoever has signed in since", async () => {
    await receive(incoming(1));
    const mark = vi.spyOn(await chatDbHandle(), "markMessagesReported").mockImplementationOnce(async () => {
      // The account changes while the write is still running, so by the time it fails the stay
      // that `markReported` remembered is over and no repeat is scheduled.
      beginStay("next");
      throw new Error("closed");
    });
    await chats().markReported("chat", [annas(1)], 30);
    announceConnection();
    await chatWriter.idle();
    // A repeat in spite of that would write the old account's report into the next one's history,
    // and would show here as a second call.
    expect(mark).toHaveBeenCalledOnce();
  });

  it("fail towards the update log, but not towards a screen", async () => {
    await receive(incoming(1));
    const db = await chatDbHandle();
    // Two methods have to fail, as the title is written in a transaction and the withdrawal of
    // blobs by a call of its own.
    vi.spyOn(db, "inTransaction").mockRejectedValue(new Error("disk full"));
    vi.spyOn(db, "markMediaDeletedByBlobIds").mockRejectedValue(new Error("disk full"));

    // The same actions reject here, so that the caller learns that an update was not stored.
    await expect(chatUpdateWrites().applyTitle("chat", "New")).rejects.toThrow("disk full");
    await expect(chatUpdateWrites().applyMediaDeleted(["blob"])).rejects.toThrow("disk full");
    // `Promise.all` would reject if either action did, so getting past this line is the check.
    await Promise.all([chats().applyTitle("chat", "New"), chats().applyMediaDeleted(["blob"])]);
    // The title that could not be stored must not be shown either.
    expect(meta()?.title).toBeUndefined();
  });
});
