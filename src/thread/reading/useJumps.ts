import { type RefObject, useEffect, useMemo, useRef, useState } from "react";
import { useChatStore } from "../../chatdata/chatData";
import type { ChatMessage, MessageRef } from "../../chatdata/model/message";
import { now } from "../../platform/clock";
import type { MessageListHandle } from "../../rendering/list/messageListProps";
import { useRouteParams } from "../../routes/routes";
import { myUserId } from "../../session/account/myUserId";
import { createJumper, type JumpToAddress } from "./jumper";
import type { ReadTracker } from "./readTracker";

export interface Jumps {
  listRef: RefObject<MessageListHandle | null>;
  jumpToAddress: JumpToAddress;
  highlightKey: string | undefined;
  /** The first message that was unread when the thread opened, until the user writes. */
  unreadAnchor: MessageRef | undefined;
}

/** Opens the thread at the message asked for, else at the first unread one, and makes all later jumps. */
export function useJumps(
  conversationId: string,
  tracker: ReadTracker,
  newest: ChatMessage | undefined,
): Jumps {
  const { focusMessage } = useRouteParams<"ChatThread">();
  const listRef = useRef<MessageListHandle>(null);
  const [highlightKey, setHighlightKey] = useState<string>();
  const [unread, setUnread] = useState<{ anchor: MessageRef; openedAt: number }>();

  const jumper = useMemo(() => {
    const openedAt = now();
    return createJumper({
      conversationId,
      tracker,
      list: () => listRef.current,
      onHighlight: setHighlightKey,
      onFirstUnread: (anchor) => setUnread({ anchor, openedAt }),
    });
  }, [conversationId, tracker]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a message asked for later is no new opening
  useEffect(() => {
    const hasUnread = useChatStore.getState().conversations[conversationId]?.unreadCount;
    if (hasUnread && !focusMessage) void jumper.jumpToFirstUnread();
    return jumper.abandon;
  }, [conversationId, jumper]);

  useEffect(() => {
    if (focusMessage) void jumper.jumpToAddress(focusMessage);
  }, [jumper, focusMessage]);

  if (unread && newest && isWrittenSince(newest, unread.openedAt)) setUnread(undefined);

  return { listRef, jumpToAddress: jumper.jumpToAddress, highlightKey, unreadAnchor: unread?.anchor };
}

function isWrittenSince({ senderId, kind, sentAt }: ChatMessage, time: number): boolean {
  return senderId === myUserId() && kind !== "system" && sentAt >= time;
}
