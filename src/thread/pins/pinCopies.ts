/*
 * Stores the pinned messages of each conversation as JSON in a key-value table, under one key per
 * conversation. Reads are validated, and a failed operation ends in a console warning and
 * undefined.
 */
import type { PinnedMessage } from "../../chatdata/conversations/pinnedMessage";
import { isRecord } from "../../foundation/json";

export interface KeyValueTable {
  get(key: string): Promise<string | null>;
  set(key: string, text: string): Promise<unknown>;
  remove(key: string): Promise<unknown>;
  removeByPrefix(prefix: string): Promise<unknown>;
}

/**
 * Lets dropAll clear these copies and leave other keys alone; conversation "chat" is kept under
 * "pins:chat".
 */
const PREFIX = "pins:";

/** The lists on disk, which show a bar without waiting for the server. Nothing here rejects. */
export function pinCopies(kv: KeyValueTable) {
  async function read(conversationId: string): Promise<PinnedMessage[] | undefined> {
    const text = await kv.get(PREFIX + conversationId);
    // A missing copy is an ordinary miss and gives no warning. A stored "[]" is not empty text, so
    // it comes back as an empty list.
    if (!text) return undefined;
    const copy: unknown = JSON.parse(text);
    // Caught by the public read, like malformed JSON, so the caller sees the same undefined as for
    // a miss.
    if (!Array.isArray(copy)) throw new Error("The copy is not a list.");
    // Drops damaged entries one by one, so the rest of the list survives.
    return copy.filter(isStoredPin);
  }

  return {
    read: (conversationId: string) => read(conversationId).catch(warn("копия не прочиталась:")),
    write: (conversationId: string, pins: readonly PinnedMessage[]) =>
      kv.set(PREFIX + conversationId, JSON.stringify(pins)).catch(warn("копия не сохранилась:")),
    drop: (conversationId: string) => kv.remove(PREFIX + conversationId).catch(warn("копия не сброшена:")),
    dropAll: () => kv.removeByPrefix(PREFIX).catch(warn("копии не сброшены:")),
  };
}

function warn(what: string) {
  return (error: unknown) => void console.warn(`[pins] ${what}`, error);
}

function isStoredPin(entry: unknown): entry is PinnedMessage {
  return (
    isRecord(entry) &&
    typeof entry.senderId === "string" &&
    typeof entry.msgId === "string" &&
    typeof entry.pinnedAt === "number"
  );
}
