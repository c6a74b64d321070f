/*
 * Joins the chat store, the read tracker, the jumps, the search and the forward selection into one
 * message list. Data goes down as props, while scrolling comes back through callbacks: reaching an
 * edge loads more messages into the store, visible rows go to the tracker, and anchor changes go
 * to the search while it is open. The list is memoised, so a callback or object created anew on
 * each render would defeat that.
 */
import { memo, type ReactNode, useCallback } from "react";
import { useChatStore } from "../chatdata/chatData";
import type { ChatMessage } from "../chatdata/model/message";
import { useChatPendingDecryption } from "../engine/chatEngine";
import { StyleSheet, View } from "../foundation/trackedToolkit";
import { MessageList } from "../rendering/list/MessageList";
import type { ForwardSelection } from "./actions/forwardSelection";
import { useRowActions } from "./actions/useRowActions";
import type { Thread } from "./conversation/useThread";
import { StatusPill } from "./frame/StatusPill";
import type { ReadTracker } from "./reading/readTracker";
import type { Jumps } from "./reading/useJumps";
import { useRenderMessage } from "./rows/useRenderMessage";
import type { ThreadSearch } from "./search/useThreadSearch";

interface ThreadMessagesProps {
  thread: Thread;
  messages: readonly ChatMessage[];
  tracker: ReadTracker;
  jumps: Jumps;
  search: ThreadSearch;
  selection: ForwardSelection;
  /** Stands above the list, and gives up its room with it. */
  children: ReactNode;
}

/** All props of this list keep their identity, so that typing into the search does not render it again. */
const SteadyList = memo(MessageList);

export function ThreadMessages(props: ThreadMessagesProps) {
  const { thread, messages, tracker, jumps, search, selection, children } = props;
  const { meta, authorName, readOnly } = thread;
  const paging = usePaging(meta.id);
  // The number is used twice: it is added to the unread count, so 3 unread and 2 pending give 5,
  // and it feeds the status pill.
  const pendingDecryption = useChatPendingDecryption(meta.id);
  const actions = useRowActions(thread, jumps.jumpToAddress, selection);
  // With the search closed the rows get undefined, so terms that are still held there do not reach
  // them.
  const searchTerms = search.isOpen ? search.terms : undefined;
  const renderMessage = useRenderMessage({
    meta,
    messages,
    authorName,
    readOnly,
    searchTerms,
    selectedKeys: selection.selected,
    actions,
  });

  // The highlight has one source at a time: the search hit while the search is open, otherwise the
  // target of a jump. The children are siblings of the list within the same area, so their height
  // is taken from it.
  return (
    <View style={styles.area}>
      {children}
      <SteadyList
        {...paging}
        ref={jumps.listRef}
        messages={messages}
        renderMessage={renderMessage}
        unreadCount={meta.unreadCount + pendingDecryption}
        unreadAnchor={jumps.unreadAnchor}
        highlightKey={search.isOpen ? search.hitKey : jumps.highlightKey}
        onVisibleChange={tracker.setVisible}
        onAnchorChange={search.isOpen ? search.onScrolledTo : undefined}
      />
      <StatusPill pendingDecryption={pendingDecryption} />
    </View>
  );
}

/**
 * The returned object is new on each render, but it is spread into the list, so only its values
 * count for the memo. The callbacks change with the id alone and read the store when called,
 * without subscribing. The end of the list loads older messages and the start newer ones. A
 * conversation without entries counts as not detached, with key 0.
 */
function usePaging(id: string) {
  return {
    detached: useChatStore((state) => state.hasNewer[id] === true),
    scrollToLatestKey: useChatStore((state) => state.latestJumps[id] ?? 0),
    onEndReached: useCallback(() => void useChatStore.getState().loadOlderMessages(id), [id]),
    onStartReached: useCallback(() => void useChatStore.getState().loadNewerMessages(id), [id]),
    onJumpToLatest: useCallback(() => void useChatStore.getState().jumpToLatest(id), [id]),
  };
}

const styles = StyleSheet.create({ area: { flex: 1, overflow: "hidden" } });
