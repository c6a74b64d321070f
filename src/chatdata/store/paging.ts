import { withEntry } from "../../foundation/records";
import { type ChatMessage, isSameMessage } from "../model/message";
import { type MemoryContext, upToDate } from "./memoryContext";
import { attachTail, mergeWindow } from "./messageOrder";

export const MESSAGES_PAGE = 30;

/** None of these fails: a read that does is logged and repeated, and the window stays as it was. */
export interface PagingActions {
  /** Gives a conversation that has no window its newest page. */
  hydrateConversation(conversationId: string): Promise<void>;
  loadOlderMessages(conversationId: string): Promise<void>;
  /** Extends a detached window, and attaches it when the newest end is reached. */
  loadNewerMessages(conversationId: string): Promise<void>;
}

export function createPaging(context: MemoryContext): PagingActions {
  const { get, set, reads, writer, ledger, retries, pageSize, track } = context;
  const firstReads = new Map<string, { epoch: string; done: Promise<void> }>();

  /** A page does not wait for the writer, unless that has just changed what was read. */
  function readPage(id: string, read: () => Promise<ChatMessage[]>): Promise<ChatMessage[]> {
    return track(async () => {
      const changesBefore = ledger.unseenChangesOf(id);
      const page = await read();
      return ledger.unseenChangesOf(id) === changesBefore ? page : writer.between(read);
    });
  }

  async function readNewestPage(id: string, epoch: string) {
    const appliedJumps = ledger.appliedJumpsOf(id);
    const page = await readPage(id, () => reads.getRecentMessages(id, pageSize)).catch((error) => {
      console.warn(`[chat] hydrateConversation(${id}): тред не прочитался:`, error);
    });
    if (firstReads.get(id)?.epoch === epoch) firstReads.delete(id);
    if (ledger.windowEpochOf(id) !== epoch) {
      console.warn(`[chat] hydrateConversation(${id}): окно устарело (epoch=${epoch}), страница отброшена`);
      return;
    }
    // A jump that started before this read does not change the epoch, but the window that it showed must not be
    // replaced.
    if (ledger.appliedJumpsOf(id) !== appliedJumps) return;
    if (!page) return retries.later(id, () => void hydrateConversation(id));
    retries.forget(id);
    const { messages, hasMore } = get();
    const join = page.length === pageSize ? attachTail : mergeWindow;
    set({
      messages: withEntry(messages, id, join(upToDate(context, page), messages[id] ?? [])),
      hasMore: withEntry(hasMore, id, page.length === pageSize),
    });
  }

  function appendNewerPage(id: string, window: ChatMessage[], page: ChatMessage[]) {
    const { messages, hasNewer } = get();
    const detached = page.length === pageSize;
    const extended = [...window, ...upToDate(context, page)];
    set({
      messages: withEntry(messages, id, detached ? extended : ledger.attachWindow(id, extended)),
      hasNewer: withEntry(hasNewer, id, detached),
    });
  }

  async function hydrateConversation(id: string) {
    // A window that began with a message that has just arrived may lack others, and has never been read.
    if (get().messages[id] && get().hasMore[id] !== undefined) return;
    const epoch = ledger.windowEpochOf(id);
    const running = firstReads.get(id);
    if (running?.epoch === epoch) return running.done;
    const done = readNewestPage(id, epoch);
    firstReads.set(id, { epoch, done });
    return done;
  }

  async function loadOlderMessages(id: string) {
    const first = get().messages[id]?.[0];
    if (!first || get().hasMore[id] === false) return;
    const repeat = `older than ${id}`;
    try {
      const dbId = first.dbId ?? (await reads.getMessageByAddress(id, first.senderId, first.msgId))?.dbId;
      if (dbId === undefined) return;
      const page = await readPage(id, () => reads.getMessagesBefore(id, first.sentAt, dbId, pageSize));
      retries.forget(repeat);
      const { messages, hasMore } = get();
      const window = messages[id];
      // The window has changed at this end; the screen will ask again.
      if (window?.[0] !== first) return;
      set({
        messages:
          page.length > 0 ? withEntry(messages, id, [...upToDate(context, page), ...window]) : messages,
        hasMore: withEntry(hasMore, id, page.length === pageSize),
      });
    } catch (error) {
      console.warn(`[chat] loadOlderMessages(${id}) не удалась:`, error);
      retries.later(repeat, () => void loadOlderMessages(id));
    }
  }

  async function loadNewerMessages(id: string) {
    const last = get().messages[id]?.at(-1);
    if (last?.dbId === undefined || !get().hasNewer[id] || ledger.newerLoads.has(id)) return;
    const repeat = `newer than ${id}`;
    const { sentAt, dbId } = last;
    const isCurrent = ledger.watch(id);
    ledger.newerLoads.add(id);
    try {
      const page = await track(async () => {
        await writer.idle();
        return reads.getMessagesAfter(id, sentAt, dbId, pageSize);
      });
      retries.forget(repeat);
      const window = get().messages[id] ?? [];
      if (isCurrent() && isSameMessage(window.at(-1), last)) appendNewerPage(id, window, page);
    } catch (error) {
      console.warn(`[chat] loadNewerMessages(${id}) не удалась:`, error);
      retries.later(repeat, () => void loadNewerMessages(id));
    } finally {
      ledger.newerLoads.delete(id);
    }
  }

  return { hydrateConversation, loadOlderMessages, loadNewerMessages };
}
