/*
 * Follows attachments from the picker through the draft to the media queue, and checks which
 * temporary files are deleted on the way. The engine, the queue and the file removal are spied on,
 * while the draft store and the functions under test are real. Promises that the tests resolve by
 * hand stand for slow copies, so that typing, leaving, editing or a change of account can fall
 * between choosing a file and sending it.
 */
import { waitFor } from "@testing-library/react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import { later } from "../../../tests/support/scriptedPhone";
import { draftMeta } from "../../chatdata/conversations/draftConversation";
import { sendCaptionContinuation, storeTextMessage } from "../../engine/chatEngine";
import { createDoc } from "../../media/editor/document/editDoc";
import type { PhotoEditResult } from "../../media/editor/photoEdit";
import { removeTemp } from "../../media/mediaFiles";
import { enqueueMediaBatch } from "../../media/queue/mediaQueue";
import { cacheDir } from "../../platform/files";
import { testPlatform } from "../../platform/testing";
import { useLimitsStore } from "../../session/account/limitsStore";
import { beginStay, endStay } from "../../session/account/stay";
import type { AccountLimits } from "../../wire/account";
import type { PendingAttachment } from "../composer/pendingAttachment";
import { createDraftStore, type Draft } from "../sending/draftStore";
import { applyPhotoEdit, discardAttachments, removeAttachment } from "./editAttachments";
import { pickFromGallery } from "./pickAttachments";
import { sendVoice } from "./sendMedia";
import { attachPicked, sendPendingAttachments, sendPickedFile } from "./sendPicked";

// With `spy: true` the modules keep their real code and their exports record calls, until a test
// gives one another result.
vi.mock("../../engine/chatEngine", { spy: true });
vi.mock("../../media/mediaFiles", { spy: true });
vi.mock("../../media/queue/mediaQueue", { spy: true });

const question = aMessage("question", { body: "Where?" });
/**
 * A file as the picker returns it. It is not marked as temporary, and the tests below expect that
 * it is never deleted.
 */
const picked: PendingAttachment = { mediaKind: "photo", srcPath: "/picked", mime: "image/png" };
const editOn = (sourcePath: string) => ({ originalPath: picked.srcPath, sourcePath, doc: createDoc(1, 1) });
/**
 * An edited photo involves three files: the picked original, the editor's source, and the export
 * that is sent. The tests tell them apart by these paths.
 */
const edited: PendingAttachment = { ...picked, srcPath: "/export", edit: editOn("/source") };

/**
 * Makes what the send functions need, and resets the shared mocks: the queue accepts, and removals
 * are only noted. A test that wants a refusal must therefore set it after this call. When it is
 * called twice, the later `removed` list receives all the paths.
 */
function outboxWith(prepared: Partial<Draft>) {
  const draft = createDraftStore();
  draft.setState(prepared);
  const removed: string[] = [];
  vi.mocked(enqueueMediaBatch).mockResolvedValue({ msgId: "m", groupId: "g" });
  vi.mocked(removeTemp).mockImplementation(async (path = "") => void removed.push(path));
  return { draft, meta: draftMeta("chat", "anna"), removed };
}

// Alerts, files and mock results are shared by the whole module, so they are cleared before each
// test.
beforeEach(() => {
  testPlatform.reset();
  vi.resetAllMocks();
});

describe("sending attachments", () => {
  // The export goes out as a JPEG although the picked file was a PNG, and is marked as a temporary
  // source. Only "/source" is removed here: the queue still has to read "/export", and "/picked"
  // is the user's own file.
  it("queues them with the caption and the reply, then deletes the editor's sources", async () => {
    const outbox = outboxWith({ text: " here ", attachments: [edited], replyTarget: question });
    await sendPendingAttachments(outbox, "");
    expect(vi.mocked(enqueueMediaBatch)).toHaveBeenCalledExactlyOnceWith(
      "chat",
      [{ mediaKind: "photo", srcPath: "/export", pick: { mime: "image/jpeg", tempSource: true } }],
      {
        caption: { body: "here" },
        captionContinues: false,
        replyTo: { senderId: "anna", msgId: "question", excerpt: "Where?" },
      },
    );
    expect(outbox.draft.getState()).toMatchObject({ text: "", attachments: [], replyTarget: undefined });
    expect(outbox.removed).toEqual(["/source"]);
  });

  // The last column is the number of alerts: one for the long caption, none for the refusal by the
  // queue.
  it.each([
    ["the caption is too long", "x".repeat(13_000), 1],
    ["the queue refuses", "here", 0],
  ])("gives everything back when %s", async (_, text, alerts) => {
    const outbox = outboxWith({ text, attachments: [edited], replyTarget: question });
    vi.mocked(enqueueMediaBatch).mockRejectedValue(new Error("disk full"));

    const done = sendPendingAttachments(outbox, "");
    // Attached while the send is still running. What is given back must go in front of it and must
    // not replace it, hence the order [edited, picked] below.
    outbox.draft.getState().attach([picked]);
    await done;

    expect(outbox.draft.getState()).toMatchObject({
      text,
      attachments: [edited, picked],
      replyTarget: question,
    });
    // The photo is back in the draft and can be edited again, so its source must still be there.
    expect(outbox.removed).toEqual([]);
    expect(testPlatform.alerts.shown).toHaveLength(alerts);
  });

  it("sends the rest of a long caption after them, and does not offer them again if that fails", async () => {
    vi.mocked(sendCaptionContinuation).mockRejectedValue(new Error("disk full"));
    // The caption holds the first 4096 characters, and the remainder follows as a message of its
    // own without the space between them. The "m" and "g" below are the ids that the mocked queue
    // returned.
    const outbox = outboxWith({ text: `${"x".repeat(4096)} rest`, attachments: [picked] });
    await sendPendingAttachments(outbox, "");
    expect(sendCaptionContinuation).toHaveBeenCalledWith("chat", "m", "g", [{ body: "rest" }]);
    // The attachments were already queued when the remainder failed; giving them back would let
    // the user send them twice.
    expect(outbox.draft.getState().attachments).toEqual([]);
  });

  it("sends what was there at the press, though the user types and picks on, or leaves the chat", async () => {
    const outbox = outboxWith({ text: "here", attachments: [edited] });
    const { draft } = outbox;
    // Each stands for a copy whose end the test decides. The second one ends first, to show that
    // the order of arrival does not matter.
    const [copied, pickedLater] = [later<PendingAttachment[]>(), later<PendingAttachment[]>()];
    const pick = (files: Promise<PendingAttachment[]>) => async (onChosen: (count: number) => void) => {
      // Reports the number of chosen files before any of them is there, which is how the draft
      // learns that something is arriving.
      onChosen(1);
      return files;
    };
    const arrivals = [attachPicked(draft, pick(copied.promise))];
    // The dividing line of this test: the first pick began before the press and belongs to the
    // message, while the text and the pick after it do not.
    const done = sendPendingAttachments(outbox, "");
    draft.setState({ text: "half a wo" });
    arrivals.push(attachPicked(draft, pick(pickedLater.promise)));
    pickedLater.resolve([{ ...picked, srcPath: "/later" }]);
    // Leaving the chat is started while the send still waits for a copy. It must not take away
    // files that the send is going to need.
    const left = discardAttachments(draft);
    // Nothing is queued yet, since the send waits for "/picked" in order to put everything into
    // one batch.
    expect(enqueueMediaBatch).not.toHaveBeenCalled();

    copied.resolve([picked]);
    await Promise.all([...arrivals, done, left]);
    const [[, items, options]] = vi.mocked(enqueueMediaBatch).mock.calls as [
      Parameters<typeof enqueueMediaBatch>,
    ];
    expect([items.map(({ srcPath }) => srcPath), options?.caption]).toEqual([
      ["/export", "/picked"],
      { body: "here" },
    ]);
    // The later text and file are untouched by the send. Of the temporary files only the editor's
    // source has gone.
    expect(draft.getState()).toMatchObject({ text: "half a wo", attachments: [{ srcPath: "/later" }] });
    expect(outbox.removed).toEqual(["/source"]);
  });

  // A recording is sent on its own, so a half-written text stays in the draft and does not become
  // its caption.
  it("does not take the draft for the caption of a voice message", async () => {
    const outbox = outboxWith({ text: "later" });
    await sendVoice(outbox, "/voice", 2000);
    expect(vi.mocked(enqueueMediaBatch).mock.lastCall?.[2]?.caption).toBeUndefined();
    expect(outbox.draft.getState().text).toBe("later");
  });

  it("sends a file with what stood there when it was chosen, and a text meanwhile by itself", async () => {
    const outbox = outboxWith({ text: "The route", replyTarget: question });
    const copied = later<PendingAttachment>();
    const done = sendPickedFile(outbox, async (onChosen) => {
      onChosen(1);
      return copied.promise;
    });
    // The text and the reply leave the draft as soon as a file is chosen, before its copy is
    // finished. They travel with the file, and the composer is free for the next message.
    expect(outbox.draft.getState()).toMatchObject({ text: "", replyTarget: undefined, arriving: 1 });
    vi.mocked(storeTextMessage).mockResolvedValue(async () => undefined);
    outbox.draft.setState({ text: "See you, @Anna" });
    // The second argument is the text with its formatting, from which the mention is read; the
    // stored body keeps the plain form. The file still being copied does not hold this text up.
    await sendPendingAttachments(outbox, "See you, [Anna](zuna://user/anna)");
    expect(vi.mocked(storeTextMessage).mock.lastCall?.[2]).toMatchObject({
      body: "See you, @Anna",
      entities: [{ type: "mention", userId: "anna" }],
    });

    vi.mocked(enqueueMediaBatch).mockRejectedValueOnce(new Error("disk full"));
    // An edit begins before the refusal, so the composer is occupied when the file and its caption
    // have to be given back.
    outbox.draft.getState().startEdit(question);
    copied.resolve({ mediaKind: "file", srcPath: "/route", mime: "application/zip" });
    await done;
    expect(vi.mocked(enqueueMediaBatch).mock.lastCall?.[2]?.caption).toEqual({ body: "The route" });
    // The returned text and file are looked for only after the edit has ended, and the text must
    // be the file's caption and not that of the edited message.
    outbox.draft.getState().endEdit();
    expect(outbox.draft.getState()).toMatchObject({
      text: "The route",
      attachments: [{ srcPath: "/route" }],
    });
  });

  // All three sends begin under the first account and wait for the same copy, which ends under the
  // second.
  it("never sends a file or a recording in the name of somebody who signs in while it is still being stored", async () => {
    beginStay("anna");
    const copied = later<PendingAttachment>();
    const [chosen, attached] = [outboxWith({ text: "The route" }), outboxWith({ text: "The map" })];
    const sends = [
      sendPickedFile(chosen, (onChosen) => {
        onChosen(1);
        return copied.promise;
      }),
      attachPicked(attached.draft, async (onChosen) => {
        onChosen(1);
        return [await copied.promise];
      }),
      sendPendingAttachments(attached, ""),
    ];
    endStay();
    beginStay("boris");
    copied.resolve(picked);
    // The recording is sent only after the switch, but with an outbox made before it, so it must
    // not be queued either.
    await Promise.all([...sends, sendVoice(chosen, "/voice", 3000)]);
    expect(enqueueMediaBatch).not.toHaveBeenCalled();
  });

  // Each send of a file keeps its own place in the count of arriving files. The end of the first
  // must not make the text wait for, or join, the second.
  it("sends a text by itself while the second of two files is still being copied", async () => {
    const outbox = outboxWith({});
    const copies = [later<PendingAttachment>(), later<PendingAttachment>()] as const;
    const sent = copies.map((copy) =>
      sendPickedFile(outbox, async (onChosen) => {
        onChosen(1);
        return copy.promise;
      }),
    );
    copies[0].resolve({ mediaKind: "file", srcPath: "/short", mime: "" });
    await sent[0];
    vi.mocked(storeTextMessage).mockResolvedValue(async () => undefined);
    outbox.draft.setState({ text: "See you" });
    await sendPendingAttachments(outbox, "See you");
    expect(vi.mocked(storeTextMessage).mock.lastCall?.[2]).toEqual({ body: "See you" });
    // Finished only so that no send is left running when the test ends.
    copies[1].resolve({ mediaKind: "file", srcPath: "/long", mime: "" });
    await sent[1];
  });

  // A refused recording has no other copy, so its file must survive and come back as an
  // attachment.
  it("gives back a recording that the queue refuses, which can then be sent or removed", async () => {
    const outbox = outboxWith({});
    vi.mocked(enqueueMediaBatch).mockRejectedValueOnce(new Error("disk full"));
    await sendVoice(outbox, "/voice", 2000, [1, 2]);
    expect(outbox.draft.getState().attachments).toMatchObject([{ mediaKind: "voice", srcPath: "/voice" }]);
    expect(outbox.removed).toEqual([]);

    await sendPendingAttachments(outbox, "");
    const [first, second] = vi.mocked(enqueueMediaBatch).mock.calls.map(([, items]) => items);
    // The second attempt must equal the first, which shows that nothing about the recording was
    // lost on its way through the draft.
    expect(second).toEqual(first);

    outbox.draft
      .getState()
      .giveBack({ attachments: [{ mediaKind: "voice", srcPath: "/b", mime: "", tempSource: true }] });
    // This recording is marked as a temporary source, so removing it deletes its file, unlike a
    // picked photo.
    removeAttachment(outbox, 0);
    expect(outbox.removed).toEqual(["/b"]);
  });
});

describe("the files of an edited photo", () => {
  // The result of an edit whose export is always "/new", so only the editor's source varies
  // between the rows.
  const editOf = (sourcePath: string): PhotoEditResult => ({
    kind: "edited",
    path: "/new",
    width: 1,
    height: 1,
    edit: editOn(sourcePath),
  });

  // The last column lists the files that must go. A new export replaces the old one, a source goes
  // only when the new edit no longer uses it, and "/picked" stays in every row because going back
  // to the original needs it.
  it.each<[string, PendingAttachment, PhotoEditResult, string, string[]]>([
    ["a first edit", picked, editOf("/source"), "/new", []],
    ["another edit of the same source", edited, editOf("/source"), "/new", ["/export"]],
    ["an edit of another source", edited, editOf("/second"), "/new", ["/export", "/source"]],
    [
      "going back to the original",
      edited,
      { kind: "reverted", originalPath: "/picked" },
      "/picked",
      ["/export", "/source"],
    ],
  ])("are tidied after %s", (_, photo, result, srcPath, removed) => {
    const outbox = outboxWith({ attachments: [photo] });
    applyPhotoEdit(outbox, photo, result);
    expect(outbox.draft.getState().attachments).toMatchObject([{ srcPath }]);
    expect(outbox.removed).toEqual(removed);
  });

  // After the first removal the other photo has index 0, and taking it out deletes nothing. The
  // edit then ends for a photo that is no longer in the draft, so its export and source have no
  // owner and are deleted too.
  it("go with the photo, also those of an edit that ends later", () => {
    const outbox = outboxWith({ attachments: [edited, picked] });
    removeAttachment(outbox, 0);
    removeAttachment(outbox, 0);
    applyPhotoEdit(outbox, picked, editOf("/second"));
    expect(outbox.draft.getState().attachments).toEqual([]);
    expect(outbox.removed).toEqual(["/export", "/source", "/new", "/second"]);
  });

  // "/picked" is both an attachment by itself and the original behind the edited one, and is kept
  // in either role.
  it("go when the thread is left, but the picked files stay", async () => {
    const outbox = outboxWith({ attachments: [picked, edited] });
    await discardAttachments(outbox.draft);
    expect(outbox.removed).toEqual(["/export", "/source"]);
  });
});

describe("picking a photo and a video", () => {
  // The second asset has no type and is still taken for a photo, with image/jpeg as its type.
  const assets = [
    { uri: "file:///a.mov", type: "video/quicktime", duration: 1.2345, width: 4, height: 3 },
    { uri: "file:///b.png" },
  ];
  // The picker gives seconds and the attachment holds whole milliseconds: 1.2345 s is 1234.5 ms,
  // rounded to 1235.
  const video = { mediaKind: "video", srcPath: "/a.mov", durationMs: 1235 };
  const photo = { mediaKind: "photo", srcPath: "/b.png", mime: "image/jpeg" };
  // A video to be compressed is announced as MP4 whatever it was, and carries no dimensions. The
  // original keeps its own type, width and height.
  const compressed = { ...video, mime: "video/mp4", videoTranscode: "compress" };
  const original = { ...video, mime: "video/quicktime", videoTranscode: "original", width: 4, height: 3 };

  // The file is not there, so its size cannot be read.
  function pick(videoAllowOriginal: boolean) {
    useLimitsStore.setState({ limits: { videoMaxHeight: 720, videoAllowOriginal } as AccountLimits });
    testPlatform.pick.media({ assets });
    return pickFromGallery();
  }

  it("compresses without asking unless the account may send originals", async () => {
    expect(await pick(false)).toEqual([compressed, photo]);
  });

  it("leaves out a picture that cannot be decoded, and says that it can go as a file", async () => {
    // The file exists but holds plain text, so decoding it fails. The other photo in this pick has
    // no file at all and is kept nevertheless.
    const path = `${cacheDir}/picked/a/1.heic`;
    testPlatform.files.put(path, "no picture");
    testPlatform.pick.media({ assets: [{ uri: `file://${path}`, fileName: "1.heic" }, assets[1]!] });
    expect(await pickFromGallery()).toEqual([photo]);
    expect(testPlatform.alerts.shown).toMatchObject([{ message: "Можно отправить только как файл: 1.heic" }]);
  });

  // The answers are the labels of the alert's buttons: compress, send the original, cancel.
  // Cancelling drops only the video, and the photo is still attached.
  it.each([
    ["Сжать (рекомендуется)", [compressed, photo]],
    ["Отправить оригинал", [original, photo]],
    ["Отмена", [photo]],
  ])("follows the answer %s", async (answer, expected) => {
    const picking = pick(true);
    // The pick cannot finish before the question is answered, so it is not awaited until the
    // button has been pressed. `waitFor` tries again until the alert is there.
    await waitFor(() => testPlatform.alerts.press(answer));
    expect(await picking).toEqual(expected);
  });
});
