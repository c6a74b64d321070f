import { useMemo } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { t } from "../../foundation/i18n/translate";
import { resolveChatTitle } from "../contacts/displayNames";
import { usePersonLookup } from "../contacts/personLookup";
import { useContactCards } from "../contacts/useContactCards";
import { titleMatcher } from "../search/query";
import { useServiceChatSummary } from "../service/useServiceChatSummary";
import {
  buildSearchRows,
  type ChatListRow,
  type ChatTab,
  filterChatTab,
  isServiceChat,
  type ListedChat,
  peerOf,
  SERVICE_CHAT_ID,
  sortChatRows,
} from "./listRules";

interface RowChoice {
  tab: ChatTab;
  withServiceChat: boolean;
  query: string;
  /** Finds contacts too, and does not lift pinned chats. */
  searchMode: boolean;
}

/** `chats` are those of `rows` while browsing, in the same order; in search mode there are none. */
export function useChatRows({ tab, withServiceChat, query, searchMode }: RowChoice) {
  const sorted = useSortedChats(tab, withServiceChat);
  const cards = useContactCards();
  const names = useChatNames();

  return useMemo(() => {
    const { titleOf } = names;
    if (searchMode) return { rows: buildSearchRows(sorted, cards, query, names), chats: [], titleOf };
    const matches = titleMatcher(query);
    const chats = query.trim() === "" ? sorted : sorted.filter((chat) => matches(titleOf(chat)));
    return { rows: chats.map((chat): ChatListRow => ({ kind: "chat", chat })), chats, titleOf };
  }, [sorted, cards, names, query, searchMode]);
}

function useSortedChats(tab: ChatTab, withServiceChat: boolean): ListedChat[] {
  const conversations = useChatStore((state) => state.conversations);
  const service = useServiceChatSummary();
  return useMemo(() => {
    const chats: ListedChat[] = filterChatTab(Object.values(conversations), tab);
    if (withServiceChat && service) chats.push({ ...service, id: SERVICE_CHAT_ID, kind: "service" });
    return sortChatRows(chats);
  }, [conversations, service, tab, withServiceChat]);
}

function useChatNames() {
  const personOf = usePersonLookup();
  return useMemo(
    () => ({
      peerOf,
      nickOf: (chat: ListedChat) => personOf(peerOf(chat)).card?.userName,
      titleOf: (chat: ListedChat) =>
        isServiceChat(chat) ? t("service.title") : resolveChatTitle(chat, personOf(chat.peerUserId)),
    }),
    [personOf],
  );
}
