import type { ConversationMeta } from "../../chatdata/model/conversation";
import { t } from "../../foundation/i18n/translate";
import type { PersonCard } from "../contacts/personCards";
import { titleMatcher } from "../search/query";
import type { ServiceChatSummary } from "../service/useServiceChatSummary";

export const CHAT_LIST_TABS = ["all", "direct", "group"] as const;
export type ChatTab = (typeof CHAT_LIST_TABS)[number];

export const SERVICE_CHAT_ID = "service";

export interface ServiceChat extends ServiceChatSummary {
  id: typeof SERVICE_CHAT_ID;
  kind: "service";
  pinnedAt?: undefined;
}

export type ListedChat = ConversationMeta | ServiceChat;

export type ChatListRow<Chat = ListedChat> =
  { kind: "chat"; chat: Chat } | { kind: "contact"; card: PersonCard };

/** Where a pinned row stands in the card that the pinned rows make together. */
export interface PinnedBlockPosition {
  first: boolean;
  last: boolean;
}

type Ordered = Pick<ConversationMeta, "pinnedAt" | "lastMessageAt">;

const TAB_LABELS = {
  all: "chats.tabs.all",
  direct: "chats.tabs.direct",
  group: "chats.tabs.groups",
} as const;

export function chatTabLabel(tab: ChatTab): string {
  return t(TAB_LABELS[tab]);
}

export function isServiceChat(chat: ListedChat): chat is ServiceChat {
  return "kind" in chat;
}

export function peerOf(chat: ListedChat): string | undefined {
  return !isServiceChat(chat) && chat.type === "direct" ? chat.peerUserId : undefined;
}

function newestFirst(a: Ordered, b: Ordered): number {
  return b.lastMessageAt - a.lastMessageAt;
}

/** The chat that was pinned last is on top; the unpinned ones follow by their newest message. */
export function compareChatRows(a: Ordered, b: Ordered): number {
  return (b.pinnedAt ?? 0) - (a.pinnedAt ?? 0) || newestFirst(a, b);
}

export function sortChatRows<Chat extends Ordered>(chats: readonly Chat[]): Chat[] {
  return chats.toSorted(compareChatRows);
}

export function filterChatTab(chats: readonly ConversationMeta[], tab: ChatTab): ConversationMeta[] {
  return chats.filter(({ type }) => tab === "all" || type === tab);
}

/** The service chat shows only on the "all" tab, and so never in a list without that tab, such as a picker. */
export function shouldShowServiceChat(
  tab: ChatTab,
  tabs: readonly ChatTab[],
  picker: boolean,
  isServiceChatEmpty = false,
): boolean {
  return !picker && !isServiceChatEmpty && tab === "all" && tabs.includes("all");
}

interface ChatNames<Chat> {
  titleOf(chat: Chat): string;
  peerOf(chat: Chat): string | undefined;
  /** The user name of the peer. */
  nickOf?(chat: Chat): string | null | undefined;
}

/** The matching chats by recency, pinned or not; then the matching contacts who have no chat yet. */
export function buildSearchRows<Chat extends Ordered>(
  chats: readonly Chat[],
  cards: readonly PersonCard[],
  query: string,
  { titleOf, peerOf, nickOf }: ChatNames<Chat>,
): ChatListRow<Chat>[] {
  const matches = titleMatcher(query);
  const isCalled = (name: string, nick: string | null | undefined) => matches(name) || matches(nick ?? "");
  const peers = new Set(chats.map(peerOf));

  const foundChats = chats.filter((chat) => isCalled(titleOf(chat), nickOf?.(chat))).sort(newestFirst);
  const foundCards = cards.filter(
    (card) => !card.isDeleted && !peers.has(card.userId) && isCalled(card.displayName, card.userName),
  );
  return [
    ...foundChats.map((chat) => ({ kind: "chat" as const, chat })),
    ...foundCards.map((card) => ({ kind: "contact" as const, card })),
  ];
}

export function pinnedBlockPosition(
  chats: readonly Pick<Ordered, "pinnedAt">[],
  index: number,
): PinnedBlockPosition | undefined {
  const isPinned = (at: number) => chats[at]?.pinnedAt !== undefined;
  return isPinned(index) ? { first: !isPinned(index - 1), last: !isPinned(index + 1) } : undefined;
}

export function pinnedCount(chats: readonly Pick<Ordered, "pinnedAt">[]): number {
  return chats.filter(({ pinnedAt }) => pinnedAt !== undefined).length;
}

export function isUnreadEmphasis(count: number, muted: boolean): boolean {
  return count > 0 && !muted;
}
