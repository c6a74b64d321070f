import { type RefObject, useEffect, useMemo, useRef, useState } from "react";
import { useChatStore } from "../../chatdata/chatData";
import type { ChatMessage, MessageRef } from "../../chatdata/model/message";
import { now } from "../../platform/clock";
import type { MessageListHandle } from "../../rendering/list/messageListProps";
import { useMainNavigation, useRouteParams } from "../../routes/routes";
import { myUserId } from "../../session/account/myUserId";
import type { OverlayStore } from "../frame/overlayStore";
import { createJumper, type JumpToAddress } from "./jumper";
import { onWaking } from "./onWaking";
import type { ReadTracker } from "./readTracker";

export interface Jumps {
  listRef: RefObject<MessageListHandle | null>;
  jumpToAddress: JumpToAddress;
  highlightKey: string | undefined;
  /** The first message that was unread when the user came, until they write. */
  unreadAnchor: MessageRef | undefined;
}

/** Opens the thread at the message asked for, else at the first unread one, and makes all later jumps. */
export function useJumps(
  conversationId: string,
  tracker: ReadTracker,
  newest: ChatMessage | undefined,
  overlays: OverlayStore,
): Jumps {
  const navigation = useMainNavigation();
  const { focusMessage, showUnread } = useRouteParams<"ChatThread">();
  const listRef = useRef<MessageListHandle>(null);
  const [highlightKey, setHighlightKey] = useState<string>();
  const [unread, setUnread] = useState<{ anchor: MessageRef; foundAt: number }>();

  const jumper = useMemo(
    () =>
      createJumper({
        conversationId,
        tracker,
        list: () => listRef.current,
        onHighlight: setHighlightKey,
        onFirstUnread: (anchor) => setUnread({ anchor, foundAt: now() }),
      }),
    [conversationId, tracker],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: a message asked for later is no new opening
  useEffect(() => {
    const hasUnread = useChatStore.getState().conversations[conversationId]?.unreadCount;
    if (hasUnread && !focusMessage) void jumper.jumpToFirstUnread();
    return jumper.abandon;
  }, [conversationId, jumper]);

  // Whoever comes back to unread messages meets them as in a thread that opens.
  useEffect(
    () =>
      onWaking(conversationId, tracker, (hasUnread) =>
        hasUnread ? void jumper.meetUnread() : tracker.markVisibleRead(),
      ),
    [conversationId, jumper, tracker],
  );

  useEffect(() => {
    if (focusMessage) void jumper.jumpToAddress(focusMessage);
  }, [jumper, focusMessage]);

  useEffect(() => {
    if (!showUnread) return;
    // Whatever else lies over the messages may hold something half made.
    if (overlays.getState().shown === "gallery") overlays.setState({ shown: undefined });
    void jumper.jumpToFirstUnread();
    navigation.setParams({ showUnread: undefined });
  }, [navigation, jumper, overlays, showUnread]);

  if (unread && newest && isWrittenSince(newest, unread.foundAt)) setUnread(undefined);

  return { listRef, jumpToAddress: jumper.jumpToAddress, highlightKey, unreadAnchor: unread?.anchor };
}

function isWrittenSince({ senderId, kind, sentAt }: ChatMessage, time: number): boolean {
  return senderId === myUserId() && kind !== "system" && sentAt >= time;
}
