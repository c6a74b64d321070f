/*
 * Sends photos, videos, files and albums between phones and follows them through preparing,
 * upload, commit and download, with failures placed at chosen moments. A test puts a source file
 * into the sender's cache directory, queues it with a caption, and later finds the message by that
 * caption on either phone. Timing is forced by replacing a single call so that it fails, waits or
 * does something else first. Phones that are relaunched keep their stored files and rows but get
 * new app objects, so a mock set on the old app does not carry over.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { buildThreadItems } from "../../src/chatdata/thread/threadItems";
import { isMessageItem, itemMessages } from "../../src/chatdata/thread/threadLookup";
import { encodeMediaEnvelope } from "../../src/content/envelope/encode";
import type { MediaDescriptor } from "../../src/content/envelope/payloads";
import type { MediaBatchItem } from "../../src/media/queue/sendBatch";
import { wait } from "../../src/platform/clock";
import {
  backendForMessengers,
  befriend,
  directChat,
  expectBodies,
  groupChat,
  type Messenger,
  newUser,
  relaunch,
  soon,
} from "../support/messengers";
import { landscapeJpeg } from "../support/pictures";
import { aRow } from "../support/queueRows";

const backend = backendForMessengers();
let anna: Messenger;
let boris: Messenger;

// Both phones are new for each test, so queues, files and chats begin empty. Boris is started
// after Anna, which matters to the tests that import modules directly.
beforeEach(async () => {
  anna = await newUser(backend, "annabel");
  boris = await newUser(backend, "boris");
});

const PHOTO = landscapeJpeg({ width: 800, height: 600 });

function item(
  { app }: Messenger,
  mediaKind: MediaBatchItem["mediaKind"],
  content: string | Uint8Array,
  pick: Partial<MediaBatchItem["pick"]> = {},
) {
  // Each item gets a file of its own, even for the same content, because preparing an item can use
  // up its source.
  const srcPath = `${app.cacheDir}/${crypto.randomUUID()}`;
  app.testPlatform.files.put(srcPath, content);
  return { mediaKind, srcPath, pick: { mime: "video/mp4", tempSource: true as const, ...pick } };
}

/**
 * The caption is for the whole batch and shows on one photo of an album. The others have an empty
 * body and cannot be found by it.
 */
const send = ({ app }: Messenger, chat: string, body: string, ...items: MediaBatchItem[]) =>
  app.enqueueMediaBatch(chat, items, { caption: { body } });

const reaches = (reader: Messenger, chat: string, body: string, fields: object) =>
  soon(async () => {
    // Looks the message up again at each attempt, since its row changes while the queue works. The
    // row that matched is returned, so callers can use its paths and its descriptor.
    const message = await reader.find(chat, body);
    expect(message).toMatchObject(fields);
    return message;
  });

const filesOf = ({ app }: Messenger) => app.testPlatform.files.tree();

/** Lets the phone's next request for a download address wait until the returned function is called. */
function holdDownload({ app }: Messenger) {
  const { getMediaUrl } = app.chatMediaApi;
  // Replaced at once, because a promise's executor runs synchronously. The function returned at
  // the end is therefore the real one.
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  vi.spyOn(app.chatMediaApi, "getMediaUrl").mockImplementationOnce(async (blobId) => {
    // The address is fetched first and only then held back. The connection can thus be cut after
    // the server has answered but before the download begins.
    const answer = await getMediaUrl(blobId);
    await released;
    return answer;
  });
  return release;
}

it("a photo comes by itself, of a video only the poster, and a file waits to be asked for", async () => {
  const chat = await directChat(anna, boris);
  const video = item(anna, "video", "moving pictures", { videoTranscode: "compress", durationMs: 1 });
  // The test platform finds a video's result by its source path, so it has to be set before the
  // video is sent.
  anna.app.testPlatform.video.result(video.srcPath, { width: 720, height: 1280, durationMs: 1 });
  await send(anna, chat, "photo", item(anna, "photo", PHOTO));
  await send(anna, chat, "video", video);
  await send(anna, chat, "file", item(anna, "file", "minutes", { fileName: "a.txt" }));

  const poster = { mediaThumbPath: expect.any(String) };
  await reaches(boris, chat, "photo", {
    mediaState: "downloaded",
    ...poster,
    media: { width: 800, blurhash: expect.any(String) },
  });
  // The video itself is not fetched, though its poster is there. Its announced size keeps the
  // proportions of the source: 720 / 1280 and 288 / 512 are both 0.5625.
  await reaches(boris, chat, "video", {
    mediaState: "missing",
    ...poster,
    media: { width: 288, height: 512 },
  });
  // "minutes" has 7 bytes, while the size announced for it is 23. It stays "missing" until this
  // call asks for it.
  await boris.app.downloadMedia(
    await reaches(boris, chat, "file", { mediaState: "missing", media: { size: 7 + 16 } }),
  );
  const { mediaPath } = await reaches(boris, chat, "file", { mediaState: "downloaded" });
  expect(await boris.app.readText(mediaPath!)).toBe("minutes");
  // Neither phone may keep a leftover in its cache directory, neither the sources nor anything
  // made on the way.
  expect([...filesOf(anna), ...filesOf(boris)].filter((path) => path.includes("/Caches/"))).toEqual([]);
});

it("a photo that cannot be decoded, or a file over the limit, says so at once and holds nothing back", async () => {
  const chat = await directChat(anna, boris);
  // The limit is inclusive and is measured on the content: "12345" has exactly 5 bytes and passes,
  // and "large" with 100 does not.
  await backend.control("user", { userId: anna.userId, limits: { chatMediaMaxBytes: 5 } });
  await send(anna, chat, "broken", item(anna, "photo", "no picture"));
  await send(anna, chat, "large", item(anna, "file", "x".repeat(100)));
  await send(anna, chat, "fine", item(anna, "file", "12345"));
  // The last one arrives although the two before it can never be sent, which shows that failed
  // items do not block the queue.
  await boris.find(chat, "fine");
  for (const body of ["broken", "large"]) await reaches(anna, chat, body, { status: "failed" });
  expect(anna.app.testPlatform.alerts.shown).toMatchObject([
    { message: expect.stringMatching(/только как файл|only be sent as a file/) },
    { message: expect.stringMatching(/большой|too large/) },
  ]);
});

it.each(["messages", "outgoing_media"])(
  "an album that the table of %s did not take is the composer's again, and can be sent anew",
  async (table) => {
    const chat = await directChat(anna, boris);
    const album = [item(anna, "photo", PHOTO), item(anna, "photo", PHOTO)];
    let inserts = 0;
    // Only inserts into this table are counted, as && stops before the counter for other calls.
    // The first photo's row is taken and the second's refused, so the first has to be undone. The
    // second attempt makes inserts 3 and 4, which pass.
    anna.app.testPlatform.failCalls((call) =>
      call.includes(`INTO ${table} `) && ++inserts === 2 ? "refused" : undefined,
    );
    await expect(send(anna, chat, "twins", ...album)).rejects.toThrow();
    expect(await anna.messages(chat)).toEqual([]);
    // The same items are sent again, so the failed attempt must not have used up their source
    // files.
    await send(anna, chat, "twins", ...album);
    await expectBodies(chat, ["twins", ""], anna, boris);
  },
);

it("an album goes out whole, though the app is closed as soon as its first photo shows", async () => {
  const chat = await directChat(anna, boris);
  await new Promise<void>((shown) => {
    // Fires as soon as the chat has a first row, while the album is still being queued. Later
    // changes call it again without effect, because a promise resolves only once.
    anna.app.useChatStore.subscribe(({ messages }) => messages[chat]?.length && shown());
    const album = [1, 2, 3].map(() => item(anna, "photo", PHOTO));
    // The relaunch can cut this call off. A rejection that nobody handles would fail the run, so
    // it is caught.
    send(anna, chat, "triplets", ...album).catch(() => "The app is closed.");
  });
  anna = await relaunch(backend, anna);
  await expectBodies(chat, ["triplets", "", ""], anna, boris);
});

it("photos that come long after the rest of their album stand below what was written meanwhile", async () => {
  const chat = await directChat(anna, boris);
  const { frankEnvelope } = anna.app.e2ee;
  // The first two calls are real, and later ones return a promise that never settles. So two of
  // the four photos go out and the other two hang until the phone is started again without the
  // mock.
  vi.spyOn(anna.app.e2ee, "frankEnvelope")
    .mockReturnValue(new Promise(() => {}))
    .mockImplementationOnce(frankEnvelope)
    .mockImplementationOnce(frankEnvelope);
  await send(anna, chat, "album", ...[1, 2, 3, 4].map(() => item(anna, "photo", PHOTO)));
  await expectBodies(chat, ["album", ""], boris);
  anna.kill();
  // Two minutes have to lie between the halves of the album, so that the late photos belong below
  // what Boris writes now.
  await backend.shiftClock(2 * 60_000);
  await boris.write(chat, "lovely");
  anna = await relaunch(backend, anna);
  await expectBodies(chat, ["album", "", "lovely", "", ""], anna, boris);
  for (const phone of [anna, boris]) {
    const rows = buildThreadItems(await phone.messages(chat))
      .filter(isMessageItem)
      .reverse();
    // The album is split around the message: a row of two photos, the row for "lovely", and
    // another row of two.
    expect(rows.map((row) => itemMessages(row).length)).toEqual([2, 1, 2]);
  }
});

it("an album brings its whole caption and its reply, though its first and its last photo cannot be sent", async () => {
  const chat = await directChat(anna, boris);
  // These are functions and not items because each photo needs a source file of its own.
  const [broken, fine] = [() => item(anna, "photo", "no picture"), () => item(anna, "photo", PHOTO)];
  const replyTo = { senderId: boris.userId, msgId: "question", excerpt: "Where are you?" };
  const options = { caption: { body: "From the hills" }, captionContinues: true, replyTo };
  const anchor = await anna.app.enqueueMediaBatch(chat, [broken(), fine(), fine(), broken()], options);
  await anna.app.sendCaptionContinuation(chat, anchor!.msgId, anchor!.groupId, [{ body: "to the sea" }]);
  await boris.find(chat, "to the sea");
  // The caption and the reply have moved to the first photo that could be sent. The second good
  // photo has neither, and the rest of the caption comes last.
  expect((await boris.messages(chat)).map(({ kind, body, replyTo }) => [kind, body, replyTo])).toEqual([
    ["media", "From the hills", replyTo],
    ["media", "", undefined],
    ["text", "to the sea", undefined],
  ]);
  // The first photo, sent again, would else quote the question once more.
  for (const rows of [await anna.messages(chat), anna.app.useChatStore.getState().messages[chat]!])
    expect(rows.filter((row) => row.replyTo)).toMatchObject([{ body: "From the hills", status: "sent" }]);
});

it("the rest of a long caption fails with its photo, though that was found unreadable before the rest was stored", async () => {
  const chat = await directChat(anna, boris);
  const options = { caption: { body: "From the hills" }, captionContinues: true };
  const anchor = await anna.app.enqueueMediaBatch(chat, [item(anna, "photo", "no picture")], options);
  const { appendOutgoing } = anna.app.chatWriter;
  // Holds the storing of the rest back until the photo has failed. This forces the order in which
  // the photo's failure finds no text yet that it could take with it.
  vi.spyOn(anna.app.chatWriter, "appendOutgoing").mockImplementationOnce(async (text) => {
    await reaches(anna, chat, "From the hills", { status: "failed" });
    return appendOutgoing(text);
  });
  await anna.app.sendCaptionContinuation(chat, anchor!.msgId, anchor!.groupId, [{ body: "to the sea" }]);
  await reaches(anna, chat, "to the sea", { status: "failed" });
});

it("an album keeps the whole of a long caption though its last and its first photo are cancelled", async () => {
  const chat = await directChat(anna, boris);
  vi.spyOn(anna.app.chatMediaApi, "uploadMedia").mockImplementationOnce(async () => {
    // The cancelling starts only when the rest of the caption is stored, as that is what must
    // survive.
    await anna.find(chat, "to the sea");
    const [first, , last] = await anna.messages(chat);
    // The last goes before the first, and only the middle photo remains. It has to take over the
    // caption, with "to the sea" still behind it.
    for (const photo of [last!, first!]) await anna.app.cancelUnsent(chat, photo, anna.app.cancelMediaItem);
    // The photo being uploaded is itself among the cancelled ones, so its upload ends as an
    // interrupted one would.
    throw new Error("cancelled");
  });
  const album = [1, 2, 3].map(() => item(anna, "photo", PHOTO));
  const options = { caption: { body: "From the hills" }, captionContinues: true };
  const anchor = await anna.app.enqueueMediaBatch(chat, album, options);
  await anna.app.sendCaptionContinuation(chat, anchor!.msgId, anchor!.groupId, [{ body: "to the sea" }]);
  await expectBodies(chat, ["From the hills", "to the sea"], anna, boris);
});

it("a photo that is refused when its sender is out of the group for a moment takes nothing else with it", async () => {
  const chat = await groupChat(anna, boris);
  const member = { userId: boris.userId, name: boris.userName };
  const { uploadMedia } = boris.app.chatMediaApi;
  vi.spyOn(boris.app.chatMediaApi, "uploadMedia").mockImplementationOnce(async (request) => {
    // The news of the removal comes later than the refusal.
    boris.app.stopUpdates();
    await anna.app.groupActions.removeMember(chat, member);
    const refused = uploadMedia(request);
    // The refusal has to be final before he is added again, or the upload might still be accepted.
    // Waiting here also handles the rejection, which is then handed on to the queue.
    await expect(refused).rejects.toThrow();
    await anna.app.groupActions.addMembers(chat, [member]);
    await boris.write(chat, "back again");
    return refused;
  });
  await send(boris, chat, "photo", item(boris, "photo", PHOTO));
  await reaches(boris, chat, "photo", { status: "failed" });
  await boris.write(chat, "still here");
  await expectBodies(chat, ["photo", "back again", "still here"], boris);
});

it("a chat that is deleted during an upload does not come back", async () => {
  const chat = await directChat(anna, boris);
  const { uploadMedia } = anna.app.chatMediaApi;
  vi.spyOn(anna.app.chatMediaApi, "uploadMedia").mockImplementationOnce(async (request) => {
    // The chat is gone before the upload begins, so the photo has no conversation left to be
    // committed to.
    await anna.app.chatActions.deleteChat(chat, "forMe");
    return uploadMedia(request);
  });
  await send(anna, chat, "photo", item(anna, "photo", PHOTO));
  const queued = () => Object.values(anna.app.useSendQueueStore.getState().items);
  await soon(() => expect(queued()).toMatchObject([{ phase: "failed" }]));
  // Asks for the server's state once more, as the chat could also come back that way.
  await anna.app.catchUp("manual");
  expect(anna.conversation(chat)).toBeUndefined();
});

it("a chat that is deleted for both takes along the album that was still going out, but not what is written then", async () => {
  const chat = await directChat(anna, boris);
  const { e2ee, apiTransport, chatActions } = anna.app;
  const [frank, post] = [e2ee.frankEnvelope, apiTransport.post];
  // Slows the photos down, so that the deletion falls after the first and before the last of them.
  e2ee.frankEnvelope = (...envelope) => wait(100).then(() => frank(...envelope));
  await send(anna, chat, "regretted", ...[1, 2, 3, 4].map(() => item(anna, "photo", PHOTO)));
  await reaches(anna, chat, "regretted", { status: "sent" });
  // Meanwhile the next photo comes to wait behind the deletion.
  apiTransport.post = (...request) => post(...request).finally(() => wait(100));
  const deleted = chatActions.deleteChat(chat, "forBoth");
  // Written while the deletion is still under way, yet it belongs to what comes after and must
  // stay on both phones.
  await anna.write(chat, "after");
  await deleted;
  const phases = () => Object.values(anna.app.useSendQueueStore.getState().items).map(({ phase }) => phase);
  // What is left of the album must have failed. An item in another phase could still go out into
  // the emptied chat.
  await soon(() => expect(phases().filter((phase) => phase !== "failed")).toEqual([]));
  await expectBodies(chat, ["after"], anna, boris);
});

it("what is sent to a new contact while offline waits in the thread, and arrives after a restart", async () => {
  await befriend(anna, boris);
  const draft = `draft:${boris.userId}`;
  await anna.goOffline();
  await anna.app.sendTextMessage(draft, boris.userId, { body: "hello" });
  await send(anna, draft, "me", item(anna, "photo", PHOTO, { mime: "image/jpeg" }));
  anna.app.sendFirstMessages();
  // While there is no chat yet, the messages stand under the draft's id, in the order in which
  // they were written.
  expect(await anna.bodies(draft)).toEqual(["hello", "me"]);

  const again = await relaunch(backend, anna);
  // expect.fail throws, so soon tries again. A plain undefined would count as success and end the
  // wait too early.
  const chat = await soon(() => again.app.existingChatWith(boris.userId) ?? expect.fail("no chat"));
  await expectBodies(chat, ["hello", "me"], again, boris);
  await reaches(again, chat, "me", { status: "sent" });
  // The store is checked as well as the database, because a move from the draft to the chat could
  // leave a message in it twice.
  expect(again.app.useChatStore.getState().messages[chat]).toHaveLength(2);
  expect(again.conversation(chat)?.lastMessagePreview).toContain("me");
  expect(await again.bodies(draft)).toEqual([]);

  // There is no such user, so the first message can never go out. It has to stay in its draft
  // thread as failed, also after a restart.
  await again.app.sendTextMessage("draft:nobody", "nobody", { body: "refused" });
  again.app.sendFirstMessages();
  await reaches(again, "draft:nobody", "refused", { status: "failed" });
  const third = await relaunch(backend, again);
  await soon(() => expect(third.app.useChatStore.getState().messages["draft:nobody"]).toHaveLength(1));

  const [unsent] = await third.messages("draft:nobody");
  let writes = 0;
  // Only updates of the messages table are counted, and only the first is refused. The retry's
  // first attempt to store the new status fails, and a later one has to succeed.
  third.app.testPlatform.failCalls((call) =>
    call.includes("UPDATE messages") && ++writes === 1 ? "refused" : undefined,
  );
  await third.app.retryFirstMessage(unsent!);
  // Stored as waiting at the second attempt, it is refused by the server again when the user returns.
  await soon(() => expect(writes).toBeGreaterThan(1));
  // Leaving the app and coming back makes it try its waiting first messages again, which brings a
  // further write.
  third.app.testPlatform.appState.set("background");
  third.app.testPlatform.appState.set("active");
  await soon(() => expect(writes).toBeGreaterThan(2));
  await reaches(third, "draft:nobody", "refused", { status: "failed" });
});

it("what waits for a new contact goes into the chat that they have begun meanwhile", async () => {
  await befriend(anna, boris);
  const draft = `draft:${boris.userId}`;
  await anna.goOffline();
  await send(anna, draft, "me", item(anna, "photo", PHOTO, { mime: "image/jpeg" }));
  anna.app.sendFirstMessages();
  // Boris opens the chat while Anna is offline, so her phone learns only afterwards that the draft
  // already has a chat to go into.
  const chat = await boris.app.resolveDirectConversation(anna.userId);
  await boris.write(chat, "first");

  anna.goOnline();
  await expectBodies(chat, ["first", "me"], anna, boris);
  expect(await anna.bodies(draft)).toEqual([]);
});

it("the rest of a long caption follows its photo, though the app was started anew in between", async () => {
  const chat = await directChat(anna, boris);
  // The upload fails once, so the photo is still unsent when the app is started again. The new app
  // has the real upload.
  vi.spyOn(anna.app.chatMediaApi, "uploadMedia").mockRejectedValueOnce(new Error("offline"));
  const options = { caption: { body: "From the hills" }, captionContinues: true };
  const anchor = await anna.app.enqueueMediaBatch(chat, [item(anna, "photo", PHOTO)], options);
  await anna.app.sendCaptionContinuation(chat, anchor!.msgId, anchor!.groupId, [{ body: "to the sea" }]);
  // The link between the photo and the rest of its caption must come from storage, as nothing held
  // in memory is left.
  anna = await relaunch(backend, anna);
  await boris.find(chat, "to the sea");
  expect(await boris.bodies(chat)).toEqual(["From the hills", "to the sea"]);
});

it("media go out after a sign-in, though a file had been ready only after the sign-out before it", async () => {
  const chat = await directChat(anna, boris);
  anna.app.stopMediaQueue();
  anna.app.endStay();
  // With the stay ended, the batch has to be refused when its file is ready, and not be queued for
  // whoever signs in next.
  await expect(send(anna, chat, "late", item(anna, "file", "minutes"))).rejects.toThrow();

  anna.app.beginStay(anna.userId);
  // The stay begins before the queue starts, the reverse of how both were ended above.
  anna.app.startMediaQueue();
  await send(anna, chat, "next", item(anna, "file", "minutes"));
  await boris.find(chat, "next");
});

it("a video shows its poster long before it has been compressed, to a new contact too", async () => {
  const chat = await directChat(anna, boris);
  // These are the modules of the phone that was started last.
  const platform = await import("../../src/platform/video");
  // Only the first compression hangs for good, so the poster cannot be waiting for its result.
  vi.spyOn(platform, "compressVideo").mockReturnValueOnce(new Promise(() => {}));
  // The second target is a draft without a chat, where the poster has to show just the same.
  for (const to of [chat, "draft:vera"]) {
    const video = item(boris, "video", "moving pictures", { videoTranscode: "compress" });
    boris.app.testPlatform.video.result(video.srcPath, { width: 720, height: 1280, durationMs: 1 });
    await send(boris, to, "video", video);
    const { msgId } = await boris.find(to, "video");
    const poster = { previewUri: expect.stringMatching(/^data:image/) };
    await soon(() => expect(boris.app.useSendQueueStore.getState().items[msgId]).toMatchObject(poster));
    // A video whose compression never ends would stay in the queue, so it is cancelled before the
    // next one comes.
    await boris.app.cancelMediaItem(msgId);
  }
});

it("a prepare that was cut short goes on with its copy, though it had used up its source", async () => {
  const chat = await directChat(anna, boris);
  // Makes the prepare stop after the photo has been copied but before its size is known.
  anna.app.testPlatform.files.fail("stat", new Error("interrupted"));
  const photo = item(anna, "photo", PHOTO);
  await send(anna, chat, "photo", photo);
  // The copy is now the only file on the phone. The source is gone, so the prepare cannot begin
  // again from there.
  await soon(() => expect(filesOf(anna)).toEqual([expect.stringContaining("/chat-media/")]));
  anna = await relaunch(backend, anna);
  await reaches(boris, chat, "photo", { mediaState: "downloaded", media: { width: 800, height: 600 } });
});

it("a cancelled photo is gone, or waits to be sent or cancelled again if the app was closed before", async () => {
  const chat = await directChat(anna, boris);
  vi.spyOn(anna.app.chatMediaApi, "uploadMedia").mockRejectedValue(new Error("offline"));
  await send(anna, chat, "regretted", item(anna, "photo", PHOTO));
  await send(anna, chat, "closed", item(anna, "photo", PHOTO));
  await anna.app.cancelMediaItem((await anna.find(chat, "regretted")).msgId);
  const { msgId } = await anna.find(chat, "closed");
  // Stands for an app that is closed in the middle of cancelling: the row stays although the
  // cancel had begun.
  vi.spyOn(anna.app.chatWriter, "removeMessage").mockRejectedValueOnce(new Error("closed"));
  await expect(anna.app.cancelMediaItem(msgId)).rejects.toThrow("closed");
  anna = await relaunch(backend, anna);
  // The half-cancelled photo must not go out by itself after the restart. It waits until the user
  // resumes it.
  await soon(() => expect(anna.app.useSendQueueStore.getState().items[msgId]?.phase).toBe("paused"));
  await anna.app.resumeMediaGroup(msgId);
  await reaches(boris, chat, "closed", { mediaState: "downloaded" });
  await expectBodies(chat, ["closed"], anna, boris);
});

it("an upload whose file is gone fails at once and holds nothing back", async () => {
  const chat = await directChat(anna, boris);
  vi.spyOn(anna.app.chatMediaApi, "uploadMedia").mockImplementationOnce(async () => {
    const { mediaPath } = await reaches(anna, chat, "lost", { mediaPath: expect.any(String) });
    // The file is removed from within the upload, so the queue has already found it there. The
    // error thrown is one that would otherwise be worth another attempt.
    await anna.app.unlink(mediaPath!);
    throw new Error("offline");
  });
  await send(anna, chat, "lost", item(anna, "file", "minutes"));
  // "fine" is queued only once the upload of "lost" has been tried, so that it really stands
  // behind it.
  await soon(() => expect(anna.app.chatMediaApi.uploadMedia).toHaveBeenCalled());
  await send(anna, chat, "fine", item(anna, "file", "12345"));
  await boris.find(chat, "fine");
  await reaches(anna, chat, "lost", { status: "failed" });
});

it("the sender keeps its file and its key although the first write of each fails", async () => {
  const chat = await directChat(anna, boris);
  const full = new Error("disk full");
  const failing = [
    vi.spyOn(await anna.app.chatDbHandle(), "updateMediaState").mockRejectedValueOnce(full),
    vi.spyOn(anna.app.chatWriter, "attachMediaMeta").mockRejectedValueOnce(full),
  ];
  await send(anna, chat, "file", item(anna, "file", "minutes"));
  const { mediaPath, media } = await reaches(anna, chat, "file", { status: "sent" });
  // Two calls each: the one that failed and its repeat.
  for (const write of failing) expect(write).toHaveBeenCalledTimes(2);
  expect(await anna.app.readText(mediaPath!)).toBe("minutes");
  // Boris has to hold the same descriptor as Anna. Had she lost it with the failed write, her own
  // copy of the message would lack it.
  await reaches(boris, chat, "file", { media: media! });
});

it("a commit neither sends twice, nor takes an unread list for a deleted chat", async () => {
  const chat = await directChat(anna, boris);
  await send(anna, chat, "file", item(anna, "file", "minutes"));
  const sent = await reaches(anna, chat, "file", { status: "sent" });
  await anna.goOffline();
  const row = aRow(sent.msgId, { conversationId: chat });
  // The message is already sent, so this must return without sending and without needing the
  // connection.
  await anna.app.commitOutgoing(row);
  expect((await anna.find(chat, "file")).status).toBe("sent");

  // An empty list looks like the moment before the conversations have been read from the database.
  anna.app.useChatStore.setState({ conversations: {} });
  // The commit has to fail, but with an error that has no code. It may not pass for a refusal
  // because the chat is gone.
  await expect(anna.app.commitOutgoing(row)).rejects.not.toHaveProperty("code");
  const reading = anna.app.useChatStore.getState().rehydrate();
  // With the list being read at the same time, the commit has to wait for it and then succeed.
  await Promise.all([anna.app.commitOutgoing(row), reading]);
});

it("a photo that a lost connection has cut off comes by itself when that is back", async () => {
  const chat = await directChat(anna, boris);
  // Set before the photo is sent, because Boris's phone starts the download by itself.
  const release = holdDownload(boris);
  await send(anna, chat, "photo", item(anna, "photo", PHOTO));
  await reaches(boris, chat, "photo", { mediaState: "downloading" });
  await boris.goOffline();
  // Released only after the connection is gone: the phone has its address, but the fetch that
  // follows fails.
  release();
  await reaches(boris, chat, "photo", { mediaState: "failed" });
  boris.goOnline();
  await reaches(boris, chat, "photo", { mediaState: "downloaded" });
});

it("a photo that is removed during its download does not come back", async () => {
  const chat = await directChat(anna, boris);
  const release = holdDownload(boris);
  await send(anna, chat, "photo", item(anna, "photo", PHOTO));
  const message = await reaches(boris, chat, "photo", { mediaState: "downloading" });
  await boris.app.chatWriter.removeMessage(message);
  const states = new Set<unknown>();
  // Collects the states set from here on. A "downloaded" that is shown and then removed again
  // would be missed by a look at the end.
  boris.app.useChatStore.subscribe(({ mediaPatches }) =>
    states.add(Object.values(mediaPatches)[0]?.mediaState),
  );
  release();
  // A poster's download takes its turn behind the file's.
  await boris.app.downloadThumb({
    ...message,
    media: { ...message.media!, thumb: { ...message.media!, blobId: "none" } },
  });
  // Nothing may be left in the files or in the gallery, and the removed photo must at no time have
  // been marked as downloaded.
  expect([filesOf(boris), boris.app.testPlatform.gallery, states.has("downloaded")]).toEqual([[], [], false]);
});

it.each([
  ["leaves no copy after a wipe", true, 0],
  ["keeps its copy for the next sign-in", false, 1],
])("a photo that is being compressed during a sign-out %s", async (_, wipeData, copies) => {
  const chat = await directChat(anna, boris);
  // These are the modules of the phone that was started last.
  const photos = await import("../../src/media/prepare/photo");
  const steps = await import("../../src/media/stillWanted");
  const { compressPhotoForSend } = photos;
  // A spy without a replacement: it changes nothing and only lets the test see when and how the
  // prepare ended.
  const prepare = vi.spyOn(steps, "sweptIfWiped");
  vi.spyOn(photos, "compressPhotoForSend").mockImplementationOnce(async () => {
    // The sign-out finishes first and the real compression runs after it, so its file is written
    // when a wipe has already been done.
    await boris.app.auth().clearAuth({ wipeData });
    return compressPhotoForSend(`file://${item(boris, "photo", PHOTO).srcPath}`);
  });
  await send(boris, chat, "photo", item(boris, "photo", PHOTO));
  // Count the copies only after the prepare has been rejected, as a file could still be written or
  // swept before that.
  await soon(() => expect(prepare.mock.settledResults).toMatchObject([{ type: "rejected" }]));
  expect(filesOf(boris).filter((path) => path.includes("/chat-media/"))).toHaveLength(copies);
});

it("a member who takes another's message id does not replace that photo", async () => {
  const mallory = await newUser(backend, "mallory");
  const chat = await groupChat(anna, boris, mallory);
  await send(anna, chat, "true", item(anna, "photo", PHOTO));
  // This picture has other dimensions than PHOTO, so a mix-up of the two files would show in the
  // bytes compared below.
  await send(mallory, chat, "other", item(mallory, "photo", landscapeJpeg({ width: 80, height: 60 })));
  const original = await reaches(boris, chat, "true", { mediaState: "downloaded" });
  const before = await boris.app.readBytes(original.mediaPath!);

  const { media } = await reaches(mallory, chat, "other", { status: "sent" });
  // Uses Anna's message id under Mallory's name with a caption of its own. Files on the phone must
  // therefore not be told apart by the message id alone.
  await forge(mallory, chat, original.msgId, media!, "forged");
  const forged = await reaches(boris, chat, "forged", { mediaState: "downloaded" });
  expect(await boris.app.readBytes(original.mediaPath!)).toEqual(before);
  expect(forged.mediaThumbPath).not.toBe(original.mediaThumbPath);
});

it("a download ends in the state that says why it failed, and leaves no file", async () => {
  const chat = await directChat(anna, boris);
  // The content is 11 × 1024 × 1024 = 11,534,336 bytes, so that the size of 1 claimed for it below
  // is far exceeded.
  await send(anna, chat, "large", item(anna, "file", new Uint8Array(11 * 1024 * 1024)));
  await send(anna, chat, "small", item(anna, "file", "minutes"));
  const [large, small] = [
    (await reaches(anna, chat, "large", { status: "sent" })).media!,
    (await reaches(anna, chat, "small", { status: "sent" })).media!,
  ];
  // Each case changes one field of a descriptor that works. A wrong size or hash is a failure,
  // while an unknown blob or a date in the past counts as expired.
  const cases: [string, MediaDescriptor, string][] = [
    ["understated", { ...large, size: 1 }, "failed"],
    ["altered", { ...small, sha256: large.sha256 }, "failed"],
    ["unknown", { ...small, blobId: "none" }, "expired"],
    ["outdated", { ...small, expiresAt: "2001-01-01T00:00:00Z" }, "expired"],
  ];
  for (const [body, media, mediaState] of cases) {
    // Sent as a photo, since that is downloaded without being asked for. The body serves as the
    // message id too, which keeps the four apart.
    await forge(anna, chat, body, { ...media, mediaKind: "photo" }, body);
    await reaches(boris, chat, body, { mediaState });
  }
  // A download that is broken off must also remove what it had already written.
  expect(filesOf(boris)).toEqual([]);
});

function forge(
  { app, conversation }: Messenger,
  chat: string,
  msgId: string,
  media: MediaDescriptor,
  body: string,
) {
  // Goes past the media queue, so nothing is prepared or uploaded and the descriptor arrives
  // exactly as given. In a group no peerUserId is needed, and a conversation that is not found
  // gives undefined as well.
  return app.sendPreparedEnvelope(
    chat,
    conversation(chat)?.peerUserId,
    msgId,
    encodeMediaEnvelope(chat, msgId, media, { body }),
  );
}
