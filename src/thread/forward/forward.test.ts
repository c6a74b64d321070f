import { beforeEach, describe, expect, it, vi } from "vitest";
import { apiError } from "../../../tests/support/apiError";
import { chats, withFreshHistory } from "../../../tests/support/chatHistory";
import { aMessage, asMedia } from "../../../tests/support/messages";
import { chatWriter } from "../../chatdata/chatData";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import * as engine from "../../engine/chatEngine";
import { chatMediaApi } from "../../media/transfer/chatMediaApi";
import { cacheDir, readText, writeText } from "../../platform/files";
import { beginStay, endStay } from "../../session/account/stay";
import { forwardMessages } from "./forwardMessages";
import { buildForwardRef } from "./forwardRef";

// Every row forwards a message that anna sent at 5. An origin that the message already carries
// wins over her, and the empty one wins too, because only an undefined origin is replaced.
it.each([
  ["names the sender", undefined, false, { senderId: "anna", senderName: "Anna", sentAt: 5 }],
  ["keeps only the time of a hidden author", undefined, true, { sentAt: 5 }],
  ["is the first one", { senderName: "Vera", sentAt: 1 }, false, { senderName: "Vera", sentAt: 1 }],
  ["stays empty", {}, false, {}],
])("the origin %s", (_, forwardedFrom, hideAuthor, origin) => {
  const message = aMessage("m", { senderId: "anna", sentAt: 5, forwardedFrom });
  // The strict comparison also tells an absent key from one that is present but undefined, so a
  // hidden author must leave no `senderName` key behind.
  expect(buildForwardRef(message, "Anna", hideAuthor)).toStrictEqual(origin);
});

describe("forwarding", () => {
  withFreshHistory();
  const group = { conversationId: "group", peerUserId: null };
  // The envelope is the fourth argument of the send call, as JSON text.
  const sent = () => vi.mocked(engine.sendPreparedEnvelope).mock.calls.map((call) => JSON.parse(call[3]));
  const video = asMedia("video", {
    blobId: "film",
    thumb: { blobId: "poster", iv: "aXY=", sha256: "c2hh", size: 1 },
  });

  // Sending succeeds at once unless a test says otherwise. The new blob id names both the old blob
  // and the chat, as in "film in group", so a test can see which blob was copied where.
  beforeEach(async () => {
    for (const id of ["group", "other"]) await chats().upsertGroupConversation({ id, title: id });
    vi.spyOn(engine, "sendPreparedEnvelope").mockResolvedValue();
    vi.spyOn(chatMediaApi, "forwardMedia").mockImplementation(async (blobId, to) => ({
      status: 200,
      headers: {},
      data: { blobId: `${blobId} in ${to}` },
    }));
  });

  it("sends to each chat oldest first, under new ids and the public name, without reply or album", async () => {
    useUserDirectoryStore.setState({ byId: { anna: { displayName: "Anna K", avatarId: null } } });
    const extras = { senderId: "anna", replyTo: { senderId: "vera", msgId: "q" }, groupId: "album" };
    // The messages go in newest first, 2 before 1, so the expected order can only come from
    // sorting.
    const messages = [2, 1].map((sentAt) =>
      aMessage(`m${sentAt}`, { ...extras, sentAt, body: `text ${sentAt}` }),
    );
    await forwardMessages([group, { ...group, conversationId: "other" }], messages, false);

    expect(sent().map(({ conversationId, body }) => `${conversationId}: ${body}`)).toEqual([
      "group: text 1",
      "group: text 2",
      "other: text 1",
      "other: text 2",
    ]);
    // Two messages to two chats make four copies, and each needs an id of its own.
    expect(new Set(sent().map(({ clientMsgId }) => clientMsgId)).size).toBe(4);
    expect(JSON.stringify(sent())).not.toMatch(/vera|album/);
    expect(chats().messages.other?.map(({ forwardedFrom }) => forwardedFrom?.senderName)).toEqual([
      "Anna K",
      "Anna K",
    ]);
  });

  it("copies a video's blobs and the files that are there", async () => {
    await writeText(`${cacheDir}/poster.jpg`, "poster");
    // Only the poster is written to disk. The path of the lost video leads nowhere, so the copy
    // has no `mediaPath` and its state turns from "downloaded" to "missing", yet both blobs are
    // still copied and the message is sent.
    const files = { mediaPath: `${cacheDir}/lost.mp4`, mediaThumbPath: `${cacheDir}/poster.jpg` };
    await forwardMessages([group], [aMessage("m", { ...video, ...files, mediaState: "downloaded" })], false);

    const copy = chats().messages.group![0]!;
    expect(sent()[0].media).toEqual({
      ...video.media,
      blobId: "film in group",
      thumb: { ...video.media.thumb, blobId: "poster in group" },
    });
    expect([copy.mediaState, copy.mediaPath]).toEqual(["missing", undefined]);
    expect(copy.mediaThumbPath).toContain("/group/");
    expect(await readText(copy.mediaThumbPath!)).toBe("poster");
  });

  it("lets all copies wait for the connection together", async () => {
    // This promise never settles. If a copy waited for the sending of the one before it, the count
    // would stay at 1 and never reach 4.
    const send = vi.mocked(engine.sendPreparedEnvelope).mockReturnValue(new Promise(() => {}));
    const messages = [1, 2].map((sentAt) => aMessage(`m${sentAt}`, { sentAt, body: `text ${sentAt}` }));
    // Not awaited, since the test waits for the four calls instead.
    void forwardMessages([group, { ...group, conversationId: "other" }], messages, false);
    await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(4));
  });

  it("sends no more after a sign-out", async () => {
    const messages = [1, 2].map((sentAt) => aMessage(`m${sentAt}`, { sentAt, body: `text ${sentAt}` }));
    // `endStay` stands in for the progress callback, so the stay ends right after the first copy
    // is handed over. The loop then finds its stay over and returns before "text 2".
    await forwardMessages([group], messages, false, endStay);
    // Begins a stay again, so that what runs later does not find the session ended.
    beginStay("me");
    expect(sent().map(({ body }) => body)).toEqual(["text 1"]);
  });

  it("counts a text that could not be written, and not one that its row shows as unsent", async () => {
    vi.spyOn(chatWriter, "appendOutgoing").mockRejectedValueOnce(new Error("disk full"));
    // The first text fails while being written and never gets as far as sending, so this refusal
    // meets the second one. Its row exists by then and the loop does not await the sending, hence
    // only one message is counted.
    vi.mocked(engine.sendPreparedEnvelope).mockRejectedValueOnce(new Error("refused"));
    const messages = [1, 2, 3].map((sentAt) => aMessage(`m${sentAt}`, { sentAt, body: `text ${sentAt}` }));
    expect(await forwardMessages([group], messages, false)).toEqual({ mediaFailures: 0, unwritten: 1 });
  });

  // An answer in which the server refuses the blob counts as a media failure. An error without
  // such an answer counts as unwritten, although the message is media in both rows.
  it.each([
    ["is gone", apiError("CHAT_MEDIA_DELETED"), { mediaFailures: 1, unwritten: 0 }],
    ["got no answer", new Error("Network Error"), { mediaFailures: 0, unwritten: 1 }],
  ])("skips and counts media whose blob %s, and goes on", async (_, error, failures) => {
    vi.mocked(chatMediaApi.forwardMedia).mockRejectedValueOnce(error);
    const progress = vi.fn();
    const messages = [aMessage("a", { ...video, sentAt: 1 }), aMessage("b", { body: "after", sentAt: 2 })];
    expect(await forwardMessages([group], messages, false, progress)).toEqual(failures);
    // Joining the argument lists turns [1, 2] and [2, 2] into "1,2 2,2": the skipped message moves
    // the progress on as well.
    expect(progress.mock.calls.join(" ")).toBe("1,2 2,2");
    expect(chats().messages.group?.map(({ body }) => body)).toEqual(["after"]);
  });
});
