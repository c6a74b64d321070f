import { LegendList, type LegendListRef } from "@legendapp/list/react-native";
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from "react";
import { addrKey } from "../../chatdata/model/message";
import { buildThreadItems, type ThreadItem } from "../../chatdata/thread/threadItems";
import { isMessageItem, itemMessages, threadItemKey } from "../../chatdata/thread/threadLookup";
import { nextMidnight } from "../../foundation/format/dates";
import { makeStyles, spacing, useVariant } from "../../foundation/theme";
import { View } from "../../foundation/trackedToolkit";
import { useSteppingClock } from "../../uikit/timers/useSteppingClock";
import { ThreadViewportContext } from "../chrome/viewport";
import { DayDivider, UnreadDivider } from "./dividers";
import { JumpToLatestButton } from "./JumpToLatestButton";
import { CONTENT_INSET } from "./listGeometry";
import type { MessageListProps } from "./messageListProps";
import { PositionedCell } from "./PositionedCell";
import { createThreadViewport } from "./threadViewport";
import { useKeepInPlace } from "./useKeepInPlace";
import { LOAD_DISTANCE, useListScrolling } from "./useListScrolling";

/** A bubble of two lines. Each row that the first screen is thought to hold is drawn before it shows. */
const ESTIMATED_ROW_HEIGHT = 76;

// The list writes these as CSS, which knows no `paddingVertical`. "Typing…" floats over the end of the list, where a
// bubble has only its time. The console has text there, and keeps it above.
const CONTENT_STYLES = {
  zuna: { paddingTop: CONTENT_INSET, paddingBottom: CONTENT_INSET },
  console: { paddingTop: CONTENT_INSET, paddingBottom: 36 },
};

/** The scrolling body of a conversation, with the newest message at the bottom. */
export function MessageList(props: MessageListProps) {
  const { messages, unreadAnchor, renderMessage, highlightKey, detached = false, onJumpToLatest } = props;
  const styles = useStyles();
  const contentStyle = useVariant(CONTENT_STYLES);
  const list = useRef<LegendListRef>(null);
  const today = useSteppingClock(nextMidnight);
  const items = useMemo(
    () => buildThreadItems(messages, unreadAnchor, today),
    [messages, unreadAnchor, today],
  );
  const oldestFirst = useMemo(() => items.toReversed(), [items]);
  const keepInPlace = useKeepInPlace(list, items, detached);
  const scrolling = useListScrolling(list, items, props, keepInPlace.maintainScrollAtEnd);
  const [hints] = useState(createThreadViewport);
  useEffect(() => hints.stop, [hints]);

  const renderItem = useCallback(
    ({ item }: { item: ThreadItem }) => {
      const highlighted = isMessageItem(item) && itemMessages(item).some((m) => addrKey(m) === highlightKey);
      return (
        <PositionedCell
          list={list}
          rowKey={threadItemKey(item)}
          testID={highlighted ? "highlighted-row" : undefined}
          style={[styles.cell, highlighted && styles.highlighted]}
        >
          {drawRow(item, renderMessage)}
        </PositionedCell>
      );
    },
    [renderMessage, highlightKey, styles],
  );

  return (
    <View style={styles.fill}>
      <ThreadViewportContext value={hints.viewport}>
        <LegendList
          // Given its first rows later, the list would draw a screen of the oldest before it goes to its end.
          key={items.length === 0 ? "empty" : "filled"}
          ref={list}
          data-testid="message-list"
          style={styles.fill}
          contentContainerStyle={contentStyle}
          data={oldestFirst}
          keyExtractor={threadItemKey}
          renderItem={renderItem}
          extraData={renderItem}
          recycleItems={false}
          estimatedItemSize={ESTIMATED_ROW_HEIGHT}
          initialScrollAtEnd
          alignItemsAtEnd
          {...keepInPlace}
          // The list counts from its top, the thread from its newest message.
          onStartReached={() => props.onEndReached?.()}
          onStartReachedThreshold={LOAD_DISTANCE}
          onReady={scrolling.noteLayout}
          onLayout={scrolling.noteLayout}
          onItemSizeChanged={scrolling.noteMove}
          onUserScroll={() => {
            scrolling.yieldToReader();
            hints.wake();
          }}
          onScroll={({ nativeEvent }) => {
            scrolling.noteScroll(nativeEvent);
            hints.noteScroll(nativeEvent.contentOffset.y, nativeEvent.layoutMeasurement.height);
          }}
        />
      </ThreadViewportContext>
      <JumpToLatestButton
        shown={scrolling.scrolledAway || detached}
        unreadCount={props.unreadCount ?? 0}
        onPress={() => (detached && onJumpToLatest ? onJumpToLatest() : scrolling.scrollToLatest())}
      />
    </View>
  );
}

function drawRow(item: ThreadItem, renderMessage: MessageListProps["renderMessage"]): ReactNode {
  if (isMessageItem(item)) return renderMessage(item);
  return item.type === "day" ? <DayDivider label={item.label} /> : <UnreadDivider />;
}

const useStyles = makeStyles(({ colors }) => ({
  fill: { flex: 1 },
  cell: { paddingHorizontal: spacing.sm },
  highlighted: { backgroundColor: colors.brandSoft },
}));
