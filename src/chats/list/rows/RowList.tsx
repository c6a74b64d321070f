import { type ReactElement, useMemo } from "react";
import type { ConversationMeta } from "../../../chatdata/model/conversation";
import { spacing } from "../../../foundation/theme";
import { FlatList } from "../../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../../platform/safeArea";
import { useMyUserId } from "../../../session/account/myUserId";
import type { StreakKind } from "../../../uikit/streaks/streakView";
import { useVisiblePresence } from "../../presence/useVisiblePresence";
import { itemKey, type ListItem, personOf, type RowActions } from "../listItems";
import {
  type ChatListRow,
  isServiceChat,
  type ListedChat,
  type PinnedBlockPosition,
  pinnedBlockPosition,
  pinnedCount,
} from "../listRules";
import { ChatRow } from "./ChatRow";
import { ContactRow } from "./ContactRow";
import { HitsHeading } from "./captions";
import { MessageSearchHit } from "./MessageSearchHit";
import { RowDivider } from "./RowFrame";
import { rowLayout, useRowHeight } from "./rowMetrics";
import { ServiceRow } from "./ServiceRow";

/** In screens: the visible one and two on either side. The toolkit's own 21 would keep 200 rows drawn. */
const WINDOW_SIZE = 5;
/** About this many rows fit on a tall phone. */
const FIRST_ROWS = 12;
/** This many new rows fit into a frame, streaks and all. The toolkit's own ten would drop one at every batch. */
const ROWS_PER_BATCH = 2;
/** The list hears of every frame of a scroll, so that its small batches keep up with a fling. */
const SCROLL_EVENT_MS = 16;
/** In screens from the end. */
const NEXT_PAGE_DISTANCE = 0.5;

interface RowLook {
  titleOf(chat: ListedChat): string;
  now: number;
  streakKindOf(chat: ConversationMeta): StreakKind;
  terms: readonly string[];
  selectedIds?: ReadonlySet<string>;
  disabled: boolean;
  picker: boolean;
  actions: RowActions;
}

interface RowListProps {
  rows: readonly ChatListRow[];
  hits: readonly ListItem[];
  /** The chats of `rows` where pinned ones make a block; otherwise empty. */
  chats: readonly ListedChat[];
  searchMode: boolean;
  look: RowLook;
  empty: ReactElement | null;
  onEndReached(): void;
}

export function RowList({ rows, hits, chats, searchMode, look, empty, onEndReached }: RowListProps) {
  const { bottom } = useSafeAreaInsets();
  const rowHeight = useRowHeight();
  const items = useMemo(() => [...rows, ...hits], [rows, hits]);
  const people = useMemo(() => rows.flatMap((row) => personOf(row) ?? []), [rows]);
  const presence = useVisiblePresence<ListItem>(people, { userIdOf: personOf });
  const pinned = pinnedCount(chats);
  const hasOnlyChats = !searchMode && hits.length === 0;

  function renderItem({ item, index }: { item: ListItem; index: number }) {
    const block = pinnedBlockPosition(chats, index);
    const isLast = index === rows.length - 1 || index === items.length - 1;
    return (
      <>
        <Item item={item} block={block} look={look} />
        {!isLast && !block?.last && item.kind !== "hitsHeading" && (
          <RowDivider inBlock={block !== undefined} />
        )}
      </>
    );
  }

  return (
    <FlatList
      {...presence}
      testID="chatList"
      data={items}
      keyExtractor={itemKey}
      renderItem={renderItem}
      getItemLayout={hasOnlyChats ? (_, index) => rowLayout(index, rowHeight, pinned) : undefined}
      windowSize={WINDOW_SIZE}
      initialNumToRender={FIRST_ROWS}
      maxToRenderPerBatch={ROWS_PER_BATCH}
      scrollEventThrottle={SCROLL_EVENT_MS}
      ListEmptyComponent={empty ?? undefined}
      onEndReached={hits.length > 0 ? onEndReached : undefined}
      onEndReachedThreshold={NEXT_PAGE_DISTANCE}
      keyboardShouldPersistTaps="handled"
      keyboardDismissMode={searchMode ? "on-drag" : "none"}
      // The tab bar, which otherwise keeps the list clear of the screen's edge, is hidden during a search.
      contentContainerStyle={{ flexGrow: 1, paddingBottom: spacing.sm + (searchMode ? bottom : 0) }}
    />
  );
}

function Item({ item, block, look }: { item: ListItem; block?: PinnedBlockPosition; look: RowLook }) {
  const { titleOf, now, disabled, actions } = look;
  if (item.kind === "hitsHeading") return <HitsHeading />;
  if (item.kind === "hit") return <Hit hit={item} look={look} />;
  if (item.kind === "contact") {
    return <ContactRow card={item.card} disabled={disabled} onPress={actions.openContact} />;
  }
  if (isServiceChat(item.chat)) {
    return <ServiceRow chat={item.chat} now={now} disabled={disabled} onPress={actions.openServiceChat} />;
  }
  return (
    <ChatRow
      meta={item.chat}
      title={titleOf(item.chat)}
      now={now}
      streakKind={look.streakKindOf(item.chat)}
      firstPinned={block?.first}
      lastPinned={block?.last}
      selected={look.selectedIds?.has(item.chat.id)}
      disabled={disabled}
      picker={look.picker}
      actions={actions}
    />
  );
}

function Hit({ hit: { meta, message }, look }: { hit: ListItem & { kind: "hit" }; look: RowLook }) {
  return (
    <MessageSearchHit
      meta={meta}
      title={look.titleOf(meta)}
      message={message}
      terms={look.terms}
      outgoing={message.senderId === useMyUserId()}
      onPress={look.actions.openHit}
    />
  );
}
