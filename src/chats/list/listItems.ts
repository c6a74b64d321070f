import type { ConversationMeta } from "../../chatdata/model/conversation";
import type { ChatMessage } from "../../chatdata/model/message";
import type { PersonCard } from "../contacts/personCards";
import { type ChatListRow, peerOf } from "./listRules";

/** What the list scrolls: its rows, then the messages that the search has found, under their heading. */
export type ListItem =
  ChatListRow | { kind: "hitsHeading" } | { kind: "hit"; meta: ConversationMeta; message: ChatMessage };

/** What rows can do. The object outlives redraws of the list, so that a row that has not changed is skipped. */
export interface RowActions {
  openChat(meta: ConversationMeta, title: string): void;
  holdChat(meta: ConversationMeta): void;
  openContact(card: PersonCard): void;
  openHit(message: ChatMessage, title: string): void;
  openUserCard(userId: string): void;
  openServiceChat(): void;
  openStreak(conversationId: string): void;
}

/** Hits of a conversation that this device no longer lists lead nowhere, and are left out. */
export function hitItems(
  hits: readonly ChatMessage[],
  conversations: Readonly<Record<string, ConversationMeta>>,
): ListItem[] {
  const items = hits.flatMap((message): ListItem[] => {
    const meta = conversations[message.conversationId];
    return meta ? [{ kind: "hit", meta, message }] : [];
  });
  return items.length > 0 ? [{ kind: "hitsHeading" }, ...items] : [];
}

export function itemKey(item: ListItem): string {
  if (item.kind === "chat") return item.chat.id;
  if (item.kind === "contact") return `contact:${item.card.userId}`;
  if (item.kind === "hitsHeading") return item.kind;
  return [item.meta.id, item.message.senderId, item.message.msgId].join(":");
}

export function personOf(item: ListItem): string | undefined {
  if (item.kind === "chat") return peerOf(item.chat);
  return item.kind === "contact" ? item.card.userId : undefined;
}
