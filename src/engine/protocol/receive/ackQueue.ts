import { quietly } from "../../../foundation/async/quietly";
import { chunks } from "../../../foundation/lists";
import { setTimer } from "../../../platform/clock";
import { createSerialQueue } from "../../../platform/serialQueue";

const FLUSH_DELAY_MS = 300;
const FLUSH_AT_IDS = 200;

/** The most that the server takes in one call. */
const CHUNK_IDS = 500;

interface AckQueueDeps {
  /** The hub is looked up for each chunk, so that a flush which outlives the channel goes on over REST. */
  hub(): { isConnected(): boolean; ack(ids: string[]): Promise<unknown> } | undefined;
  rest(ids: string[]): Promise<unknown>;
  clearJournal(ids: string[]): Promise<unknown>;
}

export interface AckQueue {
  /** With `clearJournal` the envelope's plaintext leaves the decrypt journal once the server has the ACK. */
  queueAck(id: string, options?: { clearJournal?: boolean }): void;
  /** Never fails. */
  flushAcks(): Promise<void>;
}

export function createAckQueue({ hub, rest, clearJournal }: AckQueueDeps): AckQueue {
  const flushes = createSerialQueue();
  let queued = new Set<string>();
  let journalled = new Set<string>();
  let cancelTimer: (() => void) | undefined;

  async function sendChunk(ids: string[]) {
    const channel = hub();
    if (!channel?.isConnected()) return rest(ids);
    return channel.ack(ids).catch((error) => {
      console.warn("[chat] ACK хабом не прошёл — досылаю REST:", error);
      return rest(ids);
    });
  }

  async function sendQueued() {
    const [ids, inJournal] = [queued, journalled];
    queued = new Set();
    journalled = new Set();
    try {
      for (const chunk of chunks([...ids], CHUNK_IDS)) {
        await sendChunk(chunk);
        const cleared = chunk.filter((id) => inJournal.has(id));
        if (cleared.length > 0) void quietly(clearJournal(cleared));
      }
    } catch (error) {
      // Not queued again: the server delivers these envelopes once more, and the duplicates are acknowledged.
      console.warn("[chat] batch ACK failed:", error);
    }
  }

  function flushAcks() {
    cancelTimer?.();
    cancelTimer = undefined;
    return flushes(sendQueued);
  }

  return {
    flushAcks,
    queueAck(id, options) {
      queued.add(id);
      if (options?.clearJournal) journalled.add(id);
      if (queued.size >= FLUSH_AT_IDS) void flushAcks();
      else cancelTimer ??= setTimer(() => void flushAcks(), FLUSH_DELAY_MS);
    },
  };
}
