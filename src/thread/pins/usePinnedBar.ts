import { useEffect, useMemo, useState } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { getMessageByAddress } from "../../chatdata/db/forwarded";
import type { ChatMessage } from "../../chatdata/model/message";
import { messagePreviewText } from "../../chatdata/previews/boundPreview";
import { bestEffort } from "../../foundation/async/bestEffort";
import { untilDone } from "../../foundation/async/retries";
import type { MessageTarget } from "../../wire/chat";
import { usePinnedMessagesStore } from "./pinnedMessagesStore";
import {
  nextPinIndex,
  type PinnedBarItem,
  pinKey,
  pinnedBarItems,
  pinnedBarPosition,
  pinnedBarTitle,
} from "./pinRules";

export interface PinnedBarView {
  item: PinnedBarItem;
  title: string;
  preview: string;
  position: string | null;
}

export interface PinnedBar {
  view: PinnedBarView | null;
  /** Newest first. */
  items: PinnedBarItem[];
  /** On to the next older pin, and from the oldest back to the newest. */
  advance(): void;
}

export function usePinnedBar(conversationId: string): PinnedBar {
  const pins = usePins(conversationId);
  const rows = usePinnedRows(conversationId, pins);
  const items = useMemo(() => pinnedBarItems(pins ?? [], (key) => rows.has(key)), [pins, rows]);
  const [index, setIndex] = useState(0);

  const current = Math.max(0, Math.min(index, items.length - 1));
  const item = items[current];
  const row = item && rows.get(pinKey(item));
  const view = row && {
    item,
    title: pinnedBarTitle(item.scopes),
    preview: messagePreviewText(row),
    position: pinnedBarPosition(current, items.length),
  };
  return { view: view ?? null, items, advance: () => setIndex(nextPinIndex(current, items.length)) };
}

/** Loads again when a resync empties the store under an open thread. */
function usePins(conversationId: string) {
  const pins = usePinnedMessagesStore((state) => state.pins[conversationId]);
  const isLoaded = pins !== undefined;
  useEffect(() => {
    if (isLoaded) return;
    const { load } = usePinnedMessagesStore.getState();
    return untilDone(() => load(conversationId), "[pins] chat.getPinnedMessages не удался:");
  }, [conversationId, isLoaded]);
  return pins;
}

/** The pinned messages that this device holds and that are not deleted, by pin key. */
function usePinnedRows(conversationId: string, pins: readonly MessageTarget[] | undefined) {
  const [rows, setRows] = useState<ReadonlyMap<string, ChatMessage>>(new Map());
  const thread = useChatStore((chats) => (pins?.length ? chats.messages[conversationId] : undefined));

  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed thread may have brought, edited or deleted a pinned message
  useEffect(() => {
    if (!pins?.length) return;
    let isCurrent = true;
    const reads = pins.map(({ senderId, msgId }) => getMessageByAddress(conversationId, senderId, msgId));
    bestEffort(
      Promise.all(reads).then((found) => {
        const shown = found.flatMap((row) => (row && !row.deleted ? [[pinKey(row), row] as const] : []));
        if (isCurrent) setRows(new Map(shown));
      }),
      "[pins] закреплённые сообщения не прочитались:",
    );
    return () => {
      isCurrent = false;
    };
  }, [conversationId, pins, thread]);

  return rows;
}
