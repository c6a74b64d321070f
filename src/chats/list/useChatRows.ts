/*
 * Turns the stored conversations into the rows of a chat list. Stored chats, chats to come and the
 * service chat are first merged, cut to a tab and sorted; the query is applied to that sorted list
 * afterwards, so typing does not sort again. Both steps are memoised, and search and browsing
 * share one set of name functions.
 */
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
import { useChatsToCome } from "./useChatsToCome";

interface RowChoice {
  tab: ChatTab;
  withServiceChat: boolean;
  /** Offers only chats that take messages: none that the server has not made yet, or that can only be read. */
  picker: boolean;
  query: string;
  /** Finds contacts too, and does not lift pinned chats. */
  searchMode: boolean;
}

/** `chats` are those of `rows` while browsing, in the same order; in search mode there are none. */
export function useChatRows({ query, searchMode, ...choice }: RowChoice) {
  // `choice` is a new object on every render, so the hook takes it apart and memoises on its
  // fields, not on the object.
  const sorted = useSortedChats(choice);
  const cards = useContactCards();
  const names = useChatNames();

  return useMemo(() => {
    const { titleOf } = names;
    if (searchMode) return { rows: buildSearchRows(sorted, cards, query, names), chats: [], titleOf };
    const matches = titleMatcher(query);
    // A query of spaces alone filters nothing, and then `chats` is the very array that `sorted`
    // holds, so nobody may change it in place.
    const chats = query.trim() === "" ? sorted : sorted.filter((chat) => matches(titleOf(chat)));
    return { rows: chats.map((chat): ChatListRow => ({ kind: "chat", chat })), chats, titleOf };
  }, [sorted, cards, names, query, searchMode]);
}

function useSortedChats({
  tab,
  withServiceChat,
  picker,
}: Omit<RowChoice, "query" | "searchMode">): ListedChat[] {
  const conversations = useChatStore((state) => state.conversations);
  const toCome = useChatsToCome();
  const service = useServiceChatSummary();
  return useMemo(() => {
    const known = Object.values(conversations);
    const offered = picker
      ? known.filter(({ readOnly, closed }) => !readOnly && !closed)
      : [...known, ...toCome];
    const chats: ListedChat[] = filterChatTab(offered, tab);
    // Added after the tab filter, so the tab cannot remove it, but before the sort, which gives it
    // its place. The summary is spread first so that `id` and `kind` win over its own.
    if (withServiceChat && service) chats.push({ ...service, id: SERVICE_CHAT_ID, kind: "service" });
    return sortChatRows(chats);
  }, [conversations, toCome, service, tab, withServiceChat, picker]);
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
