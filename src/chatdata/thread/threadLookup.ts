import { addrKey, type ChatMessage, isSameMessage } from "../model/message";
import type { MessageRun, ThreadItem } from "./threadItems";

/** A row that shows one message or an album, as opposed to a divider. */
export type MessageItem = Extract<ThreadItem, { type: "msg" | "collage" }>;

export function isMessageItem(item: ThreadItem): item is MessageItem {
  return item.type === "msg" || item.type === "collage";
}

export function itemMessages(item: MessageItem): MessageRun {
  return item.type === "msg" ? [item.m] : item.ms;
}

/** The message that stands for the row: of an album, the newest. */
export function itemMessage(item: MessageItem): ChatMessage {
  return item.type === "msg" ? item.m : (item.ms.at(-1) ?? item.ms[0]);
}

export function itemSentAt(item: ThreadItem): number | undefined {
  return isMessageItem(item) ? itemMessage(item).sentAt : undefined;
}

export function threadItemKey(item: ThreadItem): string {
  switch (item.type) {
    case "collage":
      return `collage:${addrKey(item.ms[0])}`;
    case "msg":
      return addrKey(item.m);
    default:
      return item.key;
  }
}

/** The index of the row that shows the message, or -1. */
export function threadIndexOf(items: readonly ThreadItem[], senderId: string, msgId: string): number {
  const isWanted = (message: ChatMessage) => isSameMessage(message, { senderId, msgId });
  return items.findIndex((item) => isMessageItem(item) && itemMessages(item).some(isWanted));
}

/** Returns the newly built versions of the rows on screen, or undefined when none of them has changed. */
export function refreshVisibleItems(
  visible: readonly ThreadItem[],
  fresh: readonly ThreadItem[],
): ThreadItem[] | undefined {
  if (visible.length === 0) return undefined;
  const freshByKey = new Map(fresh.map((item) => [threadItemKey(item), item]));
  const refreshed = visible.flatMap((item) => freshByKey.get(threadItemKey(item)) ?? []);
  return visible.every((item, index) => item === refreshed[index]) ? undefined : refreshed;
}

export function findMessageByAddress(
  messages: readonly ChatMessage[] | undefined,
  senderId: string,
  msgId: string,
): ChatMessage | undefined {
  return messages?.find((message) => isSameMessage(message, { senderId, msgId }));
}
