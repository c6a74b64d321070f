// This folder takes a picked file to a sent message: it is prepared, encrypted and uploaded, and then committed.
// The rows lie in the chat database, so a restart goes on where the last run stopped. This file is what the rest
// of the app sees of it.

import { chatWriter, useChatStore } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import { bestEffort } from "../../foundation/async/bestEffort";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { onReturn } from "../../foundation/onReturn";
import { now, setTimer } from "../../platform/clock";
import { myUserId } from "../../session/account/myUserId";
import { currentStay } from "../../session/account/stay";
import { removeTemp } from "../mediaFiles";
import { sweptIfWiped } from "../stillWanted";
import { giveBack, sweepUnsentFiles, takeForSending } from "../unsentFiles";
import { commitOutgoing } from "./commitStep";
import { prepareOutgoing } from "./prepareStep";
import { createMediaSendQueue, type MediaSendQueue } from "./queueEngine";
import { queueSink } from "./queueSink";
import {
  type BatchOptions,
  buildBatchRows,
  type CaptionAnchor,
  captionSeriesAnchor,
  type MediaBatchItem,
} from "./sendBatch";
import { useSendQueueStore } from "./sendQueueStore";
import { sweepQueueTempFiles, uploadOutgoing } from "./uploadStep";

interface Session {
  queue: MediaSendQueue;
  /** Never rejects: a queue whose table could not be read still takes new batches. */
  loaded: Promise<void>;
  stopWatching(): void;
}

let session: Session | undefined;

/** A second call does nothing. */
export function startMediaQueue(): () => void {
  ensureSession();
  return stopMediaQueue;
}

export function stopMediaQueue(): void {
  session?.stopWatching();
  session?.queue.stop();
  session = undefined;
  useSendQueueStore.getState().reset();
}

/** Rejects when the batch could not be stored. Then nothing of it stays in the thread, and its files are back. */
export async function enqueueMediaBatch(
  conversationId: string,
  items: readonly MediaBatchItem[],
  options: BatchOptions = {},
): Promise<CaptionAnchor | null> {
  if (items.length === 0) return null;
  // A file may be ready only after a sign-out. A queue that began then would be the next user's, and send nothing.
  const own = await currentStay().within(async () => ensureSession());
  await own.loaded;
  const taken = await Promise.all(items.map(takeForSending));
  const { rows, messages } = buildBatchRows(conversationId, taken, options, now());
  await useChatStore.getState().hydrateConversation(conversationId);
  try {
    if (session !== own) throw new Error("The send queue has stopped.");
    await chatWriter.appendOutgoingMedia(messages, rows);
  } catch (error) {
    await Promise.all(items.map((item, index) => giveBack(taken[index] ?? item, item)));
    throw error;
  }
  diagLog("queue", `поставлено ${rows.length} в чат ${conversationId}`);
  own.queue.add(rows);
  return captionSeriesAnchor(messages);
}

export async function pauseMediaGroup(groupKey: string): Promise<void> {
  await session?.queue.pauseGroup(groupKey);
}

export async function resumeMediaGroup(groupKey: string): Promise<void> {
  await session?.queue.resumeGroup(groupKey);
}

/** Goes on with the files that were sent before their chat existed. */
export async function moveMediaToChats(chatOf: (draftId: string) => string | null): Promise<void> {
  await session?.loaded;
  await session?.queue.moveToChats(chatOf);
}

/** Removes the message too, if it still waits in the queue. */
export async function cancelMediaItem(msgId: string): Promise<void> {
  const row = await session?.queue.cancel(msgId);
  if (!row) return;
  const { conversationId, srcPath, pick } = row;
  await chatWriter.removeMessage({ conversationId, senderId: myUserId(), msgId });
  // Last: if the app is closed before, the message is still there and needs its file.
  if (pick.tempSource) await removeTemp(srcPath);
}

/** False when the queue does not hold that message. */
export async function retryMediaItem(msgId: string): Promise<boolean> {
  return (await session?.queue.retry(msgId)) ?? false;
}

function ensureSession(): Session {
  if (session) return session;
  const queue = createRuntimeQueue();
  bestEffort(sweepLeftovers(), "[queue] уборка временных файлов не удалась:");
  const loaded = queue.start().catch((error) => console.warn("[queue] старт очереди не удался:", error));
  const tryNow = () => bestEffort(queue.tryNow(), "[queue] запись очереди не удалась:");
  session = { queue, loaded, stopWatching: onReturn(tryNow) };
  return session;
}

async function sweepLeftovers(): Promise<void> {
  const [rows] = await Promise.all([chatDbLazy.listOutgoingMedia(), sweepQueueTempFiles()]);
  await sweepUnsentFiles(rows.map(({ srcPath }) => srcPath));
}

function createRuntimeQueue(): MediaSendQueue {
  const db = currentStay().guard(chatDbLazy);
  return createMediaSendQueue({
    store: {
      list: db.listOutgoingMedia,
      update: db.updateOutgoingMedia,
      remove: db.deleteOutgoingMedia,
      existingMessageIds: db.existingMessageIds,
      sendingMediaWithoutRow: db.sendingMediaWithoutRow,
    },
    steps: {
      prepare: (...step) => sweptIfWiped(() => prepareOutgoing(...step)),
      upload: uploadOutgoing,
      commit: commitOutgoing,
    },
    sink: queueSink,
    now,
    setTimer,
  });
}
