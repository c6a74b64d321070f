/*
 * Moves a conversation's window to a given message or to its newest end, and finds the first
 * unread message. A jump registers with the ledger, reads a stretch of history between the
 * writer's steps, and puts it into the store only if nothing has overtaken it meanwhile. `land` is
 * the one place here that changes the store, so window and edge flags change together. Read
 * failures are logged and turned into an ordinary result.
 */
import { withEntry } from "../../foundation/records";
import { type ChatMessage, isSameMessage, type MessageRef } from "../model/message";
import { type ChatMemoryState, raised } from "./chatState";
import { type MemoryContext, upToDate } from "./memoryContext";
import type { PagingActions } from "./paging";

/** "stale": a later jump, or the loss of the history, overtook this one. */
export type JumpResult = "shown" | "stale" | "notFound";

export type FirstUnread = MessageRef & { sentAt: number };

/** Each first waits for the writer, so it sees the message that was sent a moment ago. None fails. */
export interface JumpActions {
  jumpToMessage(conversationId: string, target: MessageRef): Promise<JumpResult>;
  jumpToLatest(conversationId: string): Promise<void>;
  firstUnreadOf(conversationId: string): Promise<FirstUnread | undefined>;
}

/**
 * A run of messages, oldest first, with what is known about its two ends. `detached` means that
 * newer messages may exist beyond it.
 */
interface Stretch {
  window: ChatMessage[];
  hasOlder: boolean;
  detached: boolean;
}

export function createJumps(context: MemoryContext, paging: PagingActions): JumpActions {
  const { get, set, reads, writer, ledger, pageSize, track } = context;

  async function readAround(id: string, { senderId, msgId }: MessageRef): Promise<Stretch | undefined> {
    const found = await reads.getMessageByAddress(id, senderId, msgId);
    // The reads on both sides start from the pair of `sentAt` and `dbId`, so a message without a
    // `dbId` counts as not found.
    if (found?.dbId === undefined) return undefined;
    const [older, newer] = await Promise.all([
      reads.getMessagesBefore(id, found.sentAt, found.dbId, pageSize),
      reads.getMessagesAfter(id, found.sentAt, found.dbId, pageSize),
    ]);
    // A full page is taken as a sign that more follows. With a page size of 50, the window holds
    // up to 101 messages; 50 older ones set `hasOlder`, 49 do not.
    return {
      window: [...older, found, ...newer],
      hasOlder: older.length === pageSize,
      detached: newer.length === pageSize,
    };
  }

  async function readLatest(id: string): Promise<Stretch> {
    const window = await reads.getRecentMessages(id, pageSize);
    return { window, hasOlder: window.length === pageSize, detached: false };
  }

  function land(id: string, stretch: Stretch, also?: Partial<ChatMemoryState>) {
    const { hasOlder, detached } = stretch;
    const window = upToDate(context, stretch.window);
    const { messages, hasMore, hasNewer } = get();
    ledger.markJumpApplied(id);
    // Only a stretch that reaches the newest end goes through `attachWindow`; a detached one is
    // stored as it was read.
    set({
      messages: withEntry(messages, id, detached ? window : ledger.attachWindow(id, window)),
      hasMore: withEntry(hasMore, id, hasOlder),
      hasNewer: withEntry(hasNewer, id, detached),
      ...also,
    });
  }

  return {
    async jumpToMessage(id, target) {
      // The jump is registered even when the target is already in the window, so that an earlier
      // jump still reading cannot move the thread away afterwards.
      const isCurrent = ledger.startJump(id);
      if (get().messages[id]?.some((message) => isSameMessage(message, target))) return "shown";
      const stretch = await track(() => writer.between(() => readAround(id, target))).catch((error) => {
        console.warn(`[chat] jumpToMessage(${id}) не удался:`, error);
        return undefined;
      });
      // This comes before the result is looked at, so an overtaken jump neither changes the window
      // nor starts a read.
      if (!isCurrent()) return "stale";
      if (stretch) {
        land(id, stretch);
        return "shown";
      }
      // The jump has cancelled the conversation's first read, so that read is started again or the thread would
      // stay blank.
      void paging.hydrateConversation(id);
      return "notFound";
    },

    async jumpToLatest(id) {
      const isCurrent = ledger.startJump(id);
      try {
        const stretch = await track(() => writer.between(() => readLatest(id)));
        // The counter rises in the same change that brings the window, so the thread does not
        // scroll before the newest rows are there.
        if (isCurrent()) land(id, stretch, { latestJumps: raised(get().latestJumps, id) });
      } catch (error) {
        console.warn(`[chat] jumpToLatest(${id}) не удался:`, error);
      }
    },

    async firstUnreadOf(id) {
      try {
        await writer.idle();
        // The count is read only after the writer is idle, because messages that were still being written have
        // raised it.
        const unreadCount = get().conversations[id]?.unreadCount ?? 0;
        if (unreadCount <= 0) return undefined;
        // The unread messages are the last incoming ones: with a count of 3, the third incoming
        // message from the end is the first unread.
        const first = await reads.getNthIncomingFromEnd(id, unreadCount);
        return first ? { senderId: first.senderId, msgId: first.msgId, sentAt: first.sentAt } : undefined;
      } catch (error) {
        console.warn(`[chat] firstUnreadOf(${id}) не удался:`, error);
        return undefined;
      }
    },
  };
}
