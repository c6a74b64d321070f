/*
 * Lays out a read-only thread: a message list or a substitute for an empty one, with an optional
 * footer below. Messages pass through `renderMessage`, which by default unwraps the list item and
 * draws one bordered bubble with rich text and the time. The bubble is exported too, so it can be
 * used apart from the list.
 */
import type { ReactNode } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import { itemMessage, type MessageItem } from "../../chatdata/thread/threadLookup";
import { makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { BubbleMeta } from "../../rendering/bubbles/parts/BubbleMeta";
import { gapAbove } from "../../rendering/chrome/row";
import { MessageList } from "../../rendering/list/MessageList";
import { RichText } from "../../rendering/richText/RichText";
import { ThreadBottomPanel } from "../../thread/frame/ThreadBottomPanel";

interface BroadcastThreadProps {
  /** Oldest first. */
  messages: readonly ChatMessage[];
  /** The reader nears the oldest message. */
  onEndReached?(): void;
  /**
   * Replaces the default bubble for every item, so the caller then sees to the gap between
   * messages as well.
   */
  renderMessage?(item: MessageItem): ReactNode;
  /**
   * With a footer the thread leaves out its own bottom inset and places the footer in the bottom
   * panel.
   */
  footer?: ReactNode;
  /**
   * Shown only while there are no messages. Without it, an empty thread still renders the list.
   */
  emptyComponent?: ReactNode;
}

/** A thread that can only be read: it has no composer, no senders and no actions. */
export function BroadcastThread({
  messages,
  onEndReached,
  renderMessage = renderBroadcast,
  footer,
  emptyComponent,
}: BroadcastThreadProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  // The padding keeps the last message clear of the bottom inset when no footer stands there. With
  // a footer the expression is `false`, which a style array ignores.
  return (
    <View style={[styles.thread, !footer && { paddingBottom: bottom }]}>
      {messages.length === 0 && emptyComponent ? (
        emptyComponent
      ) : (
        <MessageList messages={messages} renderMessage={renderMessage} onEndReached={onEndReached} />
      )}
      {footer && <ThreadBottomPanel>{footer}</ThreadBottomPanel>}
    </View>
  );
}

/**
 * Defined outside the component, so the default renderer is the same function in each render.
 */
function renderBroadcast(item: MessageItem): ReactNode {
  return <BroadcastBubble message={itemMessage(item)} firstOfRun={item.firstOfRun} />;
}

export function BroadcastBubble({
  message,
  firstOfRun = true,
}: {
  message: ChatMessage;
  /**
   * Decides the gap above the bubble. A bubble used alone counts as the first of its run.
   */
  firstOfRun?: boolean;
}) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <View style={[styles.bubble, { marginTop: gapAbove(firstOfRun) }]}>
      <RichText body={message.body} entities={message.entities} mine={false} />
      <BubbleMeta sentAt={message.sentAt} color={colors.muted} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  thread: { flex: 1, backgroundColor: colors.background },
  bubble: {
    paddingHorizontal: spacing.md,
    paddingTop: spacing.sm,
    paddingBottom: spacing.xs,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    borderRadius: radius.lg,
    backgroundColor: colors.surface,
  },
}));
