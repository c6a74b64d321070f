import { memo, type ReactElement, type ReactNode, useCallback, useState } from "react";
import { useChatStore } from "../chatdata/chatData";
import type { ChatMessage } from "../chatdata/model/message";
import { useChatPendingDecryption } from "../engine/chatEngine";
import { StyleSheet, View } from "../foundation/trackedToolkit";
import { useLatest } from "../foundation/useLatest";
import { useFocusEffect } from "../platform/navigation";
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
  const pendingDecryption = useChatPendingDecryption(meta.id);
  const actions = useRowActions(thread, jumps.jumpToAddress, selection);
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

  const list = useKeptPlace(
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
    />,
    jumps,
  );

  return (
    <View style={styles.area}>
      {children}
      {list}
      <StatusPill pendingDecryption={pendingDecryption} />
    </View>
  );
}

/**
 * Under another page no row has a height, and a list that is drawn anew there takes itself to be at its end. So the list
 * of a reader who has scrolled up stays as it is until they are back.
 */
function useKeptPlace(list: ReactElement, { listRef }: Jumps): ReactElement {
  const latest = useLatest(list);
  const [kept, keep] = useState<ReactElement>();
  useFocusEffect(
    useCallback(() => {
      keep(undefined);
      return () => {
        if (!listRef.current?.isAtEnd()) keep(latest.current);
      };
    }, [latest, listRef]),
  );
  return kept ?? list;
}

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
