/*
 * Carries what the writer has committed into the windows, the conversation rows and the counters
 * of the store, with at most one direct `set` per call, so that no half-made change is seen. A new
 * message takes one of three ways: into its window, into the ledger's tail if it lies beyond the
 * end of a detached window, or nowhere if it belongs to an older page that is still unread. The
 * ledger is shared with the page reads, which use its counts to tell whether a commit has
 * overtaken them. Windows are replaced, not changed in place, and an unchanged object means that
 * nothing was found to change.
 */
import { withEntry, without } from "../../foundation/records";
import type { ConversationPatch } from "../model/conversation";
import { type ChatMessage, isSameMessage, type MessageRef } from "../model/message";
import type { KnownMediaFiles } from "../writer/inputs";
import type { ChatSink } from "../writer/sink";
import { applyPatches, keptIfEqual, raised, type Windows } from "./chatState";
import type { JumpActions } from "./jumps";
import { type MemoryContext, unlinkMediaFiles } from "./memoryContext";
import { isAfter, mergeByTime, unknownTo } from "./messageOrder";
import { afterDeletion, afterEdit, afterRetroDecrypt, afterStatusChange, afterSuspicion } from "./revisions";
import {
  carrySeriesAlong,
  putMessage,
  removeMessage,
  reviseAllWindows,
  reviseMessage,
  reviseOwnMessage,
} from "./windowEdits";

/** Mirrors each commit of the writer in one change of the store. */
export function createStoreSink({ get, set, ledger, hooks }: MemoryContext, jumps: JumpActions): ChatSink {
  // The change is noted even if `messages` is the object already in the store: the message may be
  // on a page that is being read, and that page may still show it as it was.
  function store(id: string, messages: Windows, patch?: ConversationPatch) {
    ledger.noteUnseenChange(id);
    set({ messages, conversations: applyPatches(get().conversations, [patch]) });
  }

  const deletionsWith = (conversationId: string) => raised(get().deletions, conversationId);

  /** Without `known`, the database held no such message, and no list has lost anything. */
  function storeDeletion(id: string, messages: Windows, known?: KnownMediaFiles, patch?: ConversationPatch) {
    ledger.noteUnseenChange(id);
    set({
      messages,
      conversations: applyPatches(get().conversations, [patch]),
      deletions: known ? deletionsWith(id) : get().deletions,
    });
  }

  // Has to be asked before the `set` that takes the message away, because the window's copy is
  // gone after it.
  function heldCopy(conversationId: string, target: MessageRef) {
    return get().messages[conversationId]?.find((message) => isSameMessage(message, target));
  }

  // A late message that is older than the window would become the cursor for older pages, and hide every
  // message between itself and the window. So it is left out until its own page is read, which may be happening.
  function isOnUnreadPage(message: ChatMessage): boolean {
    const { messages, hasMore } = get();
    const { conversationId: id } = message;
    const first = messages[id]?.[0];
    // An unknown `hasMore` counts as true, and an absent or empty window has no start to be older
    // than. With a window of 11 to 40 and older pages unread, a message of time 0 is left out.
    const isUnread = hasMore[id] !== false && first !== undefined && isAfter(first, message);
    // The older page may have been read just before this message was committed, so its reader has
    // to learn of the change.
    if (isUnread) ledger.noteUnseenChange(id);
    return isUnread;
  }

  /** Between a detached window and such a message may lie others that have not been read. */
  function isBeyond(window: readonly ChatMessage[] | undefined, message: ChatMessage): boolean {
    const last = window?.at(-1);
    // In a detached window without messages everything counts as beyond. With a detached window of
    // 5 to 65, a message of time 101 is beyond, and one of time 60 belongs inside.
    return Boolean(get().hasNewer[message.conversationId]) && (!last || isAfter(message, last));
  }

  // A step for `reduce`: takes one conversation's arrivals and hands on the windows. Unlike
  // `placeIfInReach`, it makes a window for a conversation that has none. What lies beyond goes to
  // the ledger at once, as a side effect.
  function admit(windows: Windows, [id, arrived]: [string, ChatMessage[]]): Windows {
    const window = windows[id] ?? [];
    // Checked against both the tail and the window, so that a message that arrives twice is not
    // held twice.
    const fresh = unknownTo(window, unknownTo(ledger.tails[id] ?? [], arrived)).filter(
      (message) => !isOnUnreadPage(message),
    );
    const beyond = fresh.filter((message) => isBeyond(window, message));
    const within = fresh.filter((message) => !isBeyond(window, message));
    if (beyond.length > 0) ledger.pushDetachedTail(id, beyond);
    return within.length > 0 ? withEntry(windows, id, mergeByTime(window, within)) : windows;
  }

  function placeInWindow(windows: Windows, message: ChatMessage): Windows {
    if (!isBeyond(windows[message.conversationId], message)) return putMessage(windows, message);
    ledger.pushDetachedTail(message.conversationId, [message]);
    return windows;
  }

  // A conversation that has no window will read its newest page when it is opened, and would not if a window with
  // nothing but the line were there already.
  function placeIfInReach(windows: Windows, message: ChatMessage): Windows {
    // The window is looked for in `windows`, but `isOnUnreadPage` judges by the state before the
    // `set`. Without a window that check is skipped and notes nothing, so the callers note the
    // change themselves.
    return windows[message.conversationId] && !isOnUnreadPage(message)
      ? placeInWindow(windows, message)
      : windows;
  }

  return {
    incomingCommitted(items, patches, pending) {
      const { conversations, messages, pendingIncoming } = get();
      // Grouping first lets each conversation be merged once, however many messages came. Without
      // `pending`, the former value stays.
      set({
        conversations: applyPatches(conversations, patches),
        messages: [...byConversation(items.map(({ message }) => message))].reduce(admit, messages),
        pendingIncoming: keptIfEqual(pendingIncoming, pending ?? pendingIncoming),
      });
    },

    outgoingAppended(message) {
      const id = message.conversationId;
      const { messages, hasNewer, latestJumps } = get();
      // In a detached window the message goes to the tail if it is newer than the window's end.
      // The count is left alone then, since the jump below raises it, and one sending should count
      // once.
      set({
        messages: placeInWindow(messages, message),
        latestJumps: hasNewer[id] ? latestJumps : raised(latestJumps, id),
      });
      // Comes after the message was placed, so that the tail already has it when the jump attaches
      // the window.
      if (hasNewer[id]) void jumps.jumpToLatest(id);
    },

    statusChanged(change, sent, patch) {
      const { messages, hasNewer } = get();
      // Searches by the id alone, across the windows. Getting the same object back means that no
      // window's copy was changed, and the test for `placed` below relies on that.
      const revised = reviseOwnMessage(messages, change.msgId, afterStatusChange(change));
      if (!sent) return set({ messages: revised, conversations: applyPatches(get().conversations, [patch]) });
      const { conversationId: id } = sent;
      const placed = revised === messages ? placeIfInReach(messages, sent) : revised;
      // The next page of a detached window begins behind its last message. If that were this one, which may have
      // overtaken others, the page would pass over them.
      const isLast = hasNewer[id] && isSameMessage(placed[id]?.at(-1), sent);
      // Otherwise the unsent parts of a series follow: with parts at 10, 11 and 12 and the first
      // now stamped 100, the other two move to 100 as well.
      store(id, isLast ? removeMessage(placed, id, sent) : carrySeriesAlong(placed, sent), patch);
    },

    edited(edit, patch) {
      // The sender is taken from the edit, because an id alone does not tell whose message is
      // meant: a peer may reuse one.
      const target = { senderId: edit.senderId, msgId: edit.targetMsgId };
      store(
        edit.conversationId,
        reviseMessage(get().messages, edit.conversationId, target, afterEdit(edit)),
        patch,
      );
    },

    deleted({ conversationId, senderId, targetMsgId, notice, known }, patch) {
      const target = { senderId, msgId: targetMsgId };
      // Both copies are handed over, the window's and the database's, as either may be absent.
      // This comes before the revision, which replaces the window's copy.
      unlinkMediaFiles(hooks, [heldCopy(conversationId, target), known]);
      hooks.messagesGone?.(conversationId, target);
      // The message keeps its place in the window in a revised form, whereas `messageRemoved`
      // takes it out.
      const revised = reviseMessage(get().messages, conversationId, target, afterDeletion(notice));
      storeDeletion(conversationId, revised, known, patch);
    },

    retroDecrypted(content, patch) {
      const { messages } = get();
      const { conversationId: id, serverId } = content;
      // The content names its message by server id, so the placeholder is looked up first and then
      // serves as the target. If the window lacks it, the messages stay as they are, but the
      // change is still noted for a page being read.
      const placeholder = messages[id]?.find((message) => message.serverId === serverId);
      const opened = placeholder && reviseMessage(messages, id, placeholder, afterRetroDecrypt(content));
      store(id, opened ?? messages, patch);
    },

    messageRemoved(removal, patch) {
      const id = removal.conversationId;
      // The window's copy comes first, and the database's record stands in only when no window
      // holds the message.
      unlinkMediaFiles(hooks, [heldCopy(id, removal) ?? removal.known]);
      hooks.messagesGone?.(id, removal);
      // The message is also removed from the tail, or it would come back when the tail is attached.
      ledger.tails = removeMessage(ledger.tails, id, removal);
      storeDeletion(id, removeMessage(get().messages, id, removal), removal.known, patch);
    },

    systemAppended(line) {
      store(line.conversationId, placeIfInReach(get().messages, line));
    },

    peerSecurityApplied({ lines, mark }) {
      const { messages } = get();
      const placed = lines.reduce(placeIfInReach, messages);
      // Noted for every line, including those that found no window and so are left for a page to
      // bring.
      for (const { conversationId } of lines) ledger.noteUnseenChange(conversationId);
      if (!mark) return set({ messages: placed });
      // The tails are revised after the lines were placed, since placing may have added to them.
      // Left out, their messages would join the window later without the mark.
      ledger.tails = reviseAllWindows(ledger.tails, afterSuspicion(mark));
      set({ messages: reviseAllWindows(placed, afterSuspicion(mark)) });
    },

    conversationsChanged(patches) {
      set({ conversations: applyPatches(get().conversations, patches) });
    },

    firstMessagesMoved(id, { draftId, messages: moved, areAll }) {
      const { messages, hasMore, latestJumps } = get();
      // If these are all the messages there are, they become the whole window, and `hasMore` can
      // be false below. Otherwise each has to find its place in a window that already exists.
      const placed = areAll ? withEntry(messages, id, moved) : moved.reduce(placeIfInReach, messages);
      ledger.invalidateWindow(draftId);
      // A page of the target may have been read while the messages still belonged to the draft.
      ledger.noteUnseenChange(id);
      set({
        messages: without(placed, draftId),
        hasMore: areAll ? withEntry(hasMore, id, false) : hasMore,
        // An open thread goes to its end when this count changes, and would take a reader along.
        latestJumps: areAll ? withEntry(latestJumps, id, latestJumps[draftId] ?? 0) : latestJumps,
      });
    },

    conversationRemoved(id) {
      const { conversations, messages, hasMore, hasNewer } = get();
      hooks.conversationMediaGone?.(id);
      hooks.messagesGone?.(id);
      // Done even if the store holds nothing of the conversation, because its first page may be on
      // its way and would otherwise bring it back.
      ledger.invalidateWindow(id);
      if (!conversations[id] && !messages[id]) return;
      set({
        conversations: without(conversations, id),
        messages: without(messages, id),
        hasMore: without(hasMore, id),
        hasNewer: without(hasNewer, id),
        deletions: deletionsWith(id),
      });
      hooks.conversationForgotten?.(id);
    },

    historyTrimmed(id, { upTo, spared, files, patches }) {
      const { conversations, messages, hasNewer } = get();
      // A message without a `dbId` is looked up as 0. With `upTo` 50 and 7 spared, a message of
      // time 40 and `dbId` 7 stays, one of time 50 and `dbId` 8 goes, and one of time 51 stays.
      const stays = ({ sentAt, dbId = 0 }: ChatMessage) => sentAt > upTo || spared.includes(dbId);
      const trim = (windows: Windows) =>
        windows[id] ? withEntry(windows, id, windows[id].filter(stays)) : windows;
      // Taken before `invalidateWindow`, which drops the tail, and put back after it. The window
      // may stay detached, and the newer messages in the tail still have to join it.
      const tails = trim(ledger.tails);
      unlinkMediaFiles(hooks, files);
      hooks.messagesGone?.(id);
      ledger.invalidateWindow(id);
      ledger.tails = tails;
      const trimmed = trim(messages);
      set({
        conversations: applyPatches(conversations, patches),
        messages: trimmed,
        deletions: deletionsWith(id),
      });
      // A detached window that has lost everything cannot be extended from its end.
      if (hasNewer[id] && trimmed[id]?.length === 0) void jumps.jumpToLatest(id);
    },

    historyCleared(id, patch) {
      const { conversations, messages, hasMore, hasNewer } = get();
      hooks.conversationMediaGone?.(id);
      hooks.messagesGone?.(id);
      ledger.invalidateWindow(id);
      // Leaves an empty window that is complete at both ends, not an absent one, so there is no
      // page left to ask for. The tail went with `invalidateWindow`.
      set({
        conversations: applyPatches(conversations, [patch]),
        messages: withEntry(messages, id, []),
        hasMore: withEntry(hasMore, id, false),
        hasNewer: withEntry(hasNewer, id, false),
        deletions: deletionsWith(id),
      });
      hooks.conversationForgotten?.(id);
    },
  };
}

/**
 * Keeps the order of arrival within each group.
 */
function byConversation(messages: readonly ChatMessage[]): Map<string, ChatMessage[]> {
  const groups = new Map<string, ChatMessage[]>();
  for (const message of messages) {
    const group = groups.get(message.conversationId);
    if (group) group.push(message);
    else groups.set(message.conversationId, [message]);
  }
  return groups;
}
