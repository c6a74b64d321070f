// biome-ignore-all lint/nursery/noMisusedPromises: the linter takes a record of async functions for a promise

import { quietly } from "../../foundation/async/quietly";
import { createRetries } from "../../foundation/async/retries";
import type { StorageAdvice } from "../../foundation/errors/storageFailure";
import { withEntry } from "../../foundation/records";
import type { ChatWriter } from "../writer/chatWriter";
import type { ChatSink, PendingCounts } from "../writer/sink";
import { type ChatMemoryState, type E2eeState, keptIfEqual } from "./chatState";
import { type ChatWrites, createChatWrites } from "./chatWrites";
import { createJumps, type JumpActions } from "./jumps";
import { createLifecycle, type LifecycleActions } from "./lifecycle";
import type { ChatMemoryHooks, MemoryContext, WindowReads } from "./memoryContext";
import { createMessageMarks, type MessageMarks } from "./messageMarks";
import { createPaging, MESSAGES_PAGE, type PagingActions } from "./paging";
import { createStoreSink } from "./storeSink";
import { WindowLedger } from "./windowLedger";

/**
 * The three setters change memory only, so `clear` takes back what they set; the other two go
 * through the writer.
 */
interface ConversationActions {
  ensureDirectConversation(conversationId: string, peerUserId: string, createdAt?: number): Promise<void>;
  /** The new unread count, or undefined when it did not go down. */
  markReadUpTo(conversationId: string, upTo: number): Promise<number | undefined>;
  setE2eeState(state: E2eeState): void;
  setStorageAdvice(advice: StorageAdvice | undefined): void;
  setPendingIncoming(counts: PendingCounts): void;
}

/** None of these actions rejects; a failure is only logged. */
export interface ChatActions
  extends LifecycleActions,
    PagingActions,
    JumpActions,
    MessageMarks,
    ConversationActions,
    ChatWrites {}

export type ChatStore = ChatMemoryState & ChatActions;

/** These are the same writes as in `ChatActions`, but they reject with the writer's error. */
export type ChatUpdateWrites = ChatWrites &
  Pick<
    ChatActions,
    "ensureDirectConversation" | "markReadUpTo" | "applyMediaDeleted" | "hydrateConversation"
  >;

export interface ChatMemoryOptions {
  /**
   * Must give the state as it is at the moment of the call, because actions call it again after an
   * await so as not to build on an old snapshot.
   */
  get(): ChatMemoryState;
  /**
   * Receives only the fields that change and must leave the others as they are.
   */
  set(change: Partial<ChatMemoryState>): void;
  reads: WindowReads;
  writer: ChatWriter;
  pageSize?: number;
  hooks?: ChatMemoryHooks;
}

export interface ChatMemory {
  actions: ChatActions;
  updateWrites: ChatUpdateWrites;
  sink: ChatSink;
}

/**
 * Everything is built on one context, so paging, jumps, marks, lifecycle and sink share one window
 * ledger and one set of retries. Jumps need paging because a jump that finds nothing starts the
 * conversation's first read again.
 */
export function createChatMemory(options: ChatMemoryOptions): ChatMemory {
  const context = contextOf(options);
  const paging = createPaging(context);
  const jumps = createJumps(context, paging);
  const marks = createMessageMarks(context);
  const conversations = createConversationActions(context);

  return {
    actions: {
      ...createLifecycle(context),
      ...paging,
      ...jumps,
      ...marks,
      ...conversations,
      ...createChatWrites(context.writer, quietly),
      // This must stay below the spread of `marks`, whose own version it replaces. Here a failure
      // is swallowed, while `updateWrites` hands out the unwrapped one.
      applyMediaDeleted: (blobIds, mediaState) => quietly(marks.applyMediaDeleted(blobIds, mediaState)),
    },
    updateWrites: {
      ...createChatWrites(context.writer, (write) => write),
      // Unlike the action of the same name, this rejects when the write fails and opens no empty
      // window.
      async ensureDirectConversation(id, peerUserId, createdAt) {
        await context.writer.ensureDirectConversation(id, peerUserId, createdAt);
      },
      markReadUpTo: conversations.markReadUpTo,
      applyMediaDeleted: marks.applyMediaDeleted,
      hydrateConversation: paging.hydrateConversation,
    },
    sink: createStoreSink(context, jumps),
  };
}

function contextOf(options: ChatMemoryOptions): MemoryContext {
  const { get, reads, writer, pageSize = MESSAGES_PAGE, hooks = {} } = options;
  return {
    get,
    // Passes a change on only if at least one field differs by identity. Setting `hydrated: true`
    // twice reaches the store once, but a new object with equal contents counts as a change.
    set(change) {
      const state = get();
      const differs = Object.entries(change).some(([field, value]) => Reflect.get(state, field) !== value);
      if (differs) options.set(change);
    },
    reads,
    writer,
    pageSize,
    hooks,
    ledger: new WindowLedger(),
    retries: createRetries(),
    track: hooks.track ?? ((work) => work()),
  };
}

function createConversationActions({ get, set, writer }: MemoryContext): ConversationActions {
  return {
    async ensureDirectConversation(id, peerUserId, createdAt) {
      const result = await quietly(writer.ensureDirectConversation(id, peerUserId, createdAt));
      // The state is read after the write has finished. Maps taken before it would put back old
      // windows of other conversations.
      const { messages, hasMore } = get();
      // Stops when the write failed, when the conversation existed before, or when a window
      // appeared during the write. An empty window over stored messages would look like a chat
      // without history.
      if (!result?.created || messages[id]) return;
      // A conversation that was just created opens empty, without a read.
      set({ messages: withEntry(messages, id, []), hasMore: withEntry(hasMore, id, hasMore[id] ?? false) });
    },

    async markReadUpTo(id, upTo) {
      // For an unknown conversation, or one with nothing unread, no write is queued.
      if (!get().conversations[id]?.unreadCount) return undefined;
      // A new count of 0 passes through, since `??` replaces only null and undefined.
      return (await quietly(writer.markReadUpTo(id, upTo))) ?? undefined;
    },

    setE2eeState: (e2eeState) => set({ e2eeState }),
    setStorageAdvice(storageAdvice) {
      if (get().storageAdvice !== storageAdvice) set({ storageAdvice });
    },
    // Equal counts give back the old object, so `set` finds no difference and the store is left
    // alone.
    setPendingIncoming: (counts) => set({ pendingIncoming: keptIfEqual(get().pendingIncoming, counts) }),
  };
}
