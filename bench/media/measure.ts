/*
 * Times media work in the browser page: sending and receiving a file, compressing a photo or
 * video, and the plain transfers and worker runs to compare them with. One of the two source
 * setters must run first, since the measurements read that one cached file. Receiving starts from
 * the chat's latest media message in the store, so a send into the same chat has to come before
 * it. Setup is kept outside the timed part where possible, and a send, receipt or compression that
 * ends in the wrong state throws instead of giving a figure.
 */
import { useChatStore } from "../../src/chatdata/chatData";
import { chatDbLazy } from "../../src/chatdata/db/handle";
import { thumbPathFor } from "../../src/chatdata/files/mediaDirectory";
import type { ChatMessage } from "../../src/chatdata/model/message";
import type { MediaPick } from "../../src/chatdata/model/outgoingMedia";
import { downloadMedia } from "../../src/media/download/download";
import { enqueueMediaBatch } from "../../src/media/queue/mediaQueue";
import { prepareOutgoing } from "../../src/media/queue/prepareStep";
import { buildBatchRows } from "../../src/media/queue/sendBatch";
import { chatMediaApi } from "../../src/media/transfer/chatMediaApi";
import { wait } from "../../src/platform/clock";
import { cacheDir, copy, writeBase64 } from "../../src/platform/files";
import { encodeBlurhash, resizeImage } from "../../src/platform/images";
import { blobAt, saveBlob } from "../../src/platform/internal/files/largeFiles";
import { randomBytes, uuid } from "../../src/platform/random";
import { myUserId } from "../../src/session/account/myUserId";
import { aDescriptor } from "../../tests/support/messages";
import { watchEventLoop } from "../messaging/eventLoop";
import type { Floor } from "./floorWorker";

// These run in the page of a signed-in user, one after another, on the one source file.

const SOURCE = `${cacheDir}/source`;

export const setSource = (base64: string) => writeBase64(SOURCE, base64);

export function setRandomSource(megabytes: number): Promise<void> {
  // One random chunk of 1,000,000 bytes is repeated, so 100 gives 100,000,000 bytes while only a
  // single chunk is generated.
  return saveBlob(new Blob(Array(megabytes).fill(new Blob([randomBytes(1_000_000)]))), SOURCE);
}

function missing(what: string): never {
  throw new Error(`There is no ${what}.`);
}

/**
 * The time is read before holds() stops the watcher, so stopping it is not part of the figure.
 */
async function timed(work: () => Promise<unknown>) {
  const holds = watchEventLoop();
  const startedAt = performance.now();
  await work();
  return { ms: performance.now() - startedAt, longestHoldMs: holds().longestMs };
}

export async function floorMs(floor: Floor): Promise<number> {
  const worker = new Worker(new URL("./floorWorker.ts", import.meta.url), { type: "module" });
  worker.postMessage({ floor, file: await blobAt(SOURCE) });
  // The worker's first message is taken as the result. Nothing is awaited between posting and
  // listening, so the answer cannot slip past the listener.
  const { data } = await new Promise<MessageEvent<number>>((resolve) =>
    worker.addEventListener("message", resolve),
  );
  worker.terminate();
  return data;
}

export async function bareTransferMs(conversationId: string) {
  const body = await blobAt(SOURCE);
  const { data: slot } = await chatMediaApi.uploadMedia({
    conversationId,
    randomId: uuid(),
    size: body.size,
  });
  // Asking for the upload slot, and later for the download address, stays outside the two timed
  // parts.
  const put = await timed(() => fetch(slot.uploadUrl, { method: "PUT", body }));
  const { data } = await chatMediaApi.getMediaUrl(slot.blobId);
  // fetch resolves once the headers are in. Draining the body into a sink that discards it makes
  // the time cover the whole download.
  const get = await timed(async () => (await fetch(data.downloadUrl)).body?.pipeTo(new WritableStream()));
  return { put: put.ms, get: get.ms };
}

const newest = (chat: string) =>
  useChatStore.getState().messages[chat]?.findLast(({ kind }) => kind === "media");

export function sendSource(chat: string) {
  return timed(async () => {
    await enqueueMediaBatch(chat, [
      { mediaKind: "file", srcPath: SOURCE, pick: { mime: "application/zip" } },
    ]);
    // Without a media message the status is undefined, which ends the loop and makes the next line
    // throw. The polling can add about 5 ms to the figure.
    while (newest(chat)?.status === "sending") await wait(5);
    if (newest(chat)?.status !== "sent") throw new Error("The file was not sent.");
  });
}

/** Fetches the file that was sent last, the same way as a receiver does. */
export function receiveNewest(chat: string) {
  return timed(async () => {
    await downloadMedia(newest(chat) ?? missing("message"));
    if (newest(chat)?.mediaState !== "downloaded") throw new Error("The file did not arrive.");
  });
}

export async function prepareSource(chat: string, mediaKind: "photo" | "video", pick: MediaPick) {
  const batch = buildBatchRows(chat, [{ mediaKind, srcPath: SOURCE, pick }], {}, Date.now());
  // The defaults are evaluated only when an element is undefined, so missing throws just when the
  // batch came back empty.
  const [row = missing("row"), message = missing("message")] = [batch.rows[0], batch.messages[0]];
  await useChatStore.getState().appendOutgoing(message);
  return timed(async () => {
    const { blurhash, size } = await prepareOutgoing(
      row,
      () => {},
      () => {},
    );
    // The result must be strictly smaller than the source: an output of equal size fails too.
    if (!blurhash || size >= (await blobAt(SOURCE)).size) throw new Error("It was not compressed.");
  });
}

/** Every photo has a preview file of its own. The app shows them after its next start. */
export async function fillWithPhotos(conversationId: string, count: number): Promise<void> {
  // The source is resized once, and the loop copies that result for each message.
  const preview = await resizeImage(SOURCE, 512, 512, "JPEG", 80);
  const media = aDescriptor("photo", {
    width: 2048,
    height: 1536,
    blurhash: await encodeBlurhash(preview.uri, 4, 3),
  });
  const messages: ChatMessage[] = [];
  for (let number = 0; number < count; number++) {
    const msgId = uuid();
    const path = await thumbPathFor(conversationId, msgId);
    await copy(preview.path, path);
    const files = { mediaState: "local", mediaPath: path, mediaThumbPath: path } as const;
    // Times rise by a minute per photo, oldest first: with a count of 3 they lie 3, 2 and 1
    // minutes back.
    const sentAt = Date.now() - (count - number) * 60_000;
    messages.push({
      conversationId,
      senderId: myUserId(),
      msgId,
      kind: "media",
      body: "",
      status: "sent",
      sentAt,
      media,
      ...files,
    });
  }
  await chatDbLazy.insertMessagesWithIds(messages);
}
