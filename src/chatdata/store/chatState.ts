import type { StorageAdvice } from "../../foundation/errors/storageFailure";
import type { ConversationMeta, ConversationPatch } from "../model/conversation";
import type { ChatMessage, LocalMedia, MediaState, MessageAddress } from "../model/message";
import type { PendingCounts } from "../writer/sink";

/** "pending-switch": encryption was refused to this device because it is not the primary. */
export type E2eeState = "unknown" | "this-device" | "disabled" | "pending-switch";

export interface MediaPatch extends LocalMedia {
  mediaState: MediaState;
}

export type Conversations = Record<string, ConversationMeta>;
export type Windows = Record<string, ChatMessage[]>;

/** Unless a field says otherwise, its keys are conversation ids. */
export interface ChatMemoryState {
  conversations: Conversations;
  /**
   * Each conversation's window is the loaded stretch of its history, oldest first. An empty list is a window
   * too.
   */
  messages: Windows;
  /** This is false when no older message exists, and absent until a page has been read. */
  hasMore: Record<string, boolean>;
  /** True while a jump has detached the window from the newest end. */
  hasNewer: Record<string, boolean>;
  /** Rises whenever the thread should scroll to its newest row. */
  latestJumps: Record<string, number>;
  /**
   * Rises whenever messages of the conversation are deleted, also outside its window. Lists of their own read
   * anew then.
   */
  deletions: Record<string, number>;
  /** Screens that show media outside the windows read this before the message's own fields. */
  mediaPatches: Record<MessageAddress, MediaPatch>;
  pendingIncoming: PendingCounts;
  e2eeState: E2eeState;
  /** Set while the chats cannot be read, or new messages not be stored, which then wait at the server. */
  storageAdvice: StorageAdvice | undefined;
  /** The stored conversations have been read. */
  hydrated: boolean;
  /** The server's list has been taken in, in this run or an earlier one. Only then can there be no conversations. */
  everListed: boolean;
}

export function emptyChatMemoryState(): ChatMemoryState {
  return {
    ...emptyHistory(),
    mediaPatches: {},
    pendingIncoming: {},
    e2eeState: "unknown",
    storageAdvice: undefined,
    hydrated: false,
    everListed: false,
  };
}

export function emptyHistory() {
  return { conversations: {}, messages: {}, hasMore: {}, hasNewer: {}, latestJumps: {}, deletions: {} };
}

/** A known conversation takes only the fields that changed; an unknown one is inserted whole. */
export function applyPatches(
  conversations: Conversations,
  patches: readonly (ConversationPatch | undefined)[],
): Conversations {
  const given = patches.filter((patch) => patch !== undefined);
  if (given.length === 0) return conversations;
  const patched = { ...conversations };
  for (const { meta, changed } of given) {
    const known = patched[meta.id];
    patched[meta.id] = known
      ? { ...known, ...Object.fromEntries(changed.map((field) => [field, meta[field]])) }
      : meta;
  }
  return patched;
}

export function raised(counts: Record<string, number>, key: string): Record<string, number> {
  return { ...counts, [key]: (counts[key] ?? 0) + 1 };
}

/** `current` itself when `next` holds the same counts. */
export function keptIfEqual(current: PendingCounts, next: PendingCounts): PendingCounts {
  const keys = Object.keys(next);
  const equal =
    keys.length === Object.keys(current).length && keys.every((key) => next[key] === current[key]);
  return equal ? current : next;
}
