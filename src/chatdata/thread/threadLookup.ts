import { type ChatMessage, isSameMessage } from "../model/message";
import type { ThreadItem } from "./threadItems";

export function threadItemKey(item: ThreadItem): string {
  switch (item.type) {
    case "collage":
      return `collage:${item.ms[0].senderId}:${item.ms[0].msgId}`;
    case "msg":
      return `${item.m.senderId}:${item.m.msgId}`;
    default:
      return item.key;
  }
}

/** The index of the row that shows the message, or -1. */
export function threadIndexOf(items: readonly ThreadItem[], senderId: string, msgId: string): number {
  const isWanted = (message: ChatMessage) => isSameMessage(message, { senderId, msgId });
  return items.findIndex(
    (item) =>
      (item.type === "msg" && isWanted(item.m)) || (item.type === "collage" && item.ms.some(isWanted)),
  );
}

/** The rows on screen in their freshly built form; undefined when they are the very same. */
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
