/*
 * Puts together the scrolling list of chats with its tabs, search and streak sheet. The chosen tab
 * and the query, which comes from the list's own field or from the caller's header, decide which
 * rows and message hits are gathered. These go to `RowList` with a `look` object that carries what
 * the rows need to draw themselves and to act. Presses come back through the shared row actions,
 * either to the caller's callbacks or to the state that opens the streak sheet.
 */
import { memo, type ReactElement, useMemo, useState } from "react";
import { useChatStore } from "../../chatdata/chatData";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { t } from "../../foundation/i18n/translate";
import { spacing, useTheme } from "../../foundation/theme";
import { ActivityIndicator, StyleSheet, View } from "../../foundation/trackedToolkit";
import { useStreakClock } from "../../profile/streaks/useStreakClock";
import { useStreakConfig } from "../../profile/streaks/useStreakConfig";
import { lazyComponent } from "../../uikit/lazy/lazyComponent";
import { SearchField, TabChips } from "../../uikit/UiKit";
import { streakPhase } from "../../wire/streakTime";
import type { PersonCard } from "../contacts/personCards";
import { isLongEnough } from "../search/query";
import { useMessageSearch } from "../search/useMessageSearch";
import { hitItems } from "./listItems";
import { type ChatTab, chatTabLabel, shouldShowServiceChat } from "./listRules";
import { ConsolePrompt, NothingListed } from "./rows/captions";
import { RowList } from "./rows/RowList";
import { useChatRows } from "./useChatRows";
import { useListClock } from "./useListClock";
import { useRowActions } from "./useRowActions";

/**
 * The import sits inside the callback, so the sheet's module is not loaded along with the list.
 */
const StreakDetails = lazyComponent(
  async () => (await import("./StreakDetails")).StreakDetails,
  (props) => props.onClose(),
);

export interface ChatListProps {
  /** The first is selected at the start. */
  tabs: readonly ChatTab[];
  /**
   * `title` is the name that the row showed, so the caller need not work it out again.
   */
  onPressChat(meta: ConversationMeta, title: string): void;
  onLongPressChat?(meta: ConversationMeta): void;
  selectedIds?: ReadonlySet<string>;
  disabled?: boolean;
  /** What the first tab shows without rows; `null` for nothing at all. */
  ListEmptyComponent?: ReactElement | null;
  /** The list serves to choose chats: no service chat, no message search, no streak sheet. */
  picker?: boolean;
  /** Takes the place of the list's own search field. While `query` is undefined the search is closed. */
  headerSearch?: { query: string | undefined; onPressContact(card: PersonCard, title: string): void };
}

/**
 * The search has three forms. Without `headerSearch` the list owns the query and keeps its tabs
 * while the user types. With it, an undefined query means browsing by tab, and a string, even an
 * empty one, means search mode without tabs.
 */
export function ChatList(props: ChatListProps) {
  const { tabs, headerSearch, ListEmptyComponent, picker = false, disabled = false } = props;
  const { colors } = useTheme();
  const [ownQuery, setOwnQuery] = useState("");
  // `tabs` is read here for the first render alone: a later change of the array does not move the
  // selection. An empty array falls back to "all".
  const [selectedTab, selectTab] = useState(tabs[0] ?? "all");
  const [streakChatId, setStreakChatId] = useState<string>();
  const conversations = useChatStore((state) => state.conversations);
  const isRead = useChatStore((state) => state.hydrated);
  const isListKnown = useChatStore((state) => state.everListed);

  // This compares with undefined because an empty string is a search that is open but has no text
  // yet.
  const searchMode = headerSearch?.query !== undefined;
  const query = headerSearch ? (headerSearch.query ?? "") : ownQuery;
  // The search covers all chats, but `selectedTab` is left as it was, so closing the search
  // returns to it.
  const tab = searchMode ? "all" : selectedTab;
  const withServiceChat = shouldShowServiceChat(tab, tabs, picker);

  const { rows, chats, titleOf } = useChatRows({ tab, withServiceChat, picker, query, searchMode });
  // The hook has to run on every render, so an empty query stands for no message search, both in a
  // picker and for a query that is too short.
  const search = useMessageSearch(!picker && isLongEnough(query) ? query : "");
  // `hitItems` builds a new array on each call; the memo keeps the old one while the hits and the
  // conversations are the same.
  const hits = useMemo(() => hitItems(search.hits, conversations), [search.hits, conversations]);
  const now = useListClock(conversations);
  const streakConfig = useStreakConfig();
  const streakTime = useStreakClock(conversations, streakConfig);
  const actions = useRowActions({
    onPressChat: props.onPressChat,
    onLongPressChat: props.onLongPressChat,
    onPressContact: headerSearch?.onPressContact,
    onPressStreak: setStreakChatId,
  });

  // A query of nothing but spaces still counts as browsing.
  const isBrowsing = !searchMode && query.trim() === "";
  // `null` is a valid choice of the caller, meaning that nothing is shown, so just undefined falls
  // through to the standard text. The other tabs use the standard text too.
  const showsCallersEmpty = isBrowsing && tab === tabs[0] && ListEmptyComponent !== undefined;
  // The state holds an id, not the chat, so the open sheet follows each change of the conversation
  // and goes away when the conversation does.
  const streakChat = streakChatId === undefined ? undefined : conversations[streakChatId];

  // The order matters. Until the stored chats are read nothing is claimed, then a spinner stands
  // in until the list is known, and only after that may a text say that there is nothing.
  function whenEmpty() {
    if (!isRead) return null;
    if (!isListKnown) return <ActivityIndicator size="large" color={colors.brand} style={styles.loading} />;
    if (showsCallersEmpty) return ListEmptyComponent;
    return <NothingListed query={query} unavailable={search.unavailable} />;
  }

  return (
    <View style={styles.area}>
      {!headerSearch && <OwnSearchField picker={picker} value={ownQuery} onChangeText={setOwnQuery} />}
      {!searchMode && (
        <View style={styles.tabs}>
          <Tabs tabs={tabs} active={tab} onChange={selectTab} />
          <ConsolePrompt count={rows.length} />
        </View>
      )}
      <RowList
        // Another tab, like the search, starts at its top.
        key={searchMode ? "search" : tab}
        rows={rows}
        hits={hits}
        chats={chats}
        searchMode={searchMode}
        look={{
          titleOf,
          now,
          // Each row gets the kind as a plain value, so a tick of the streak clock redraws just
          // the rows whose kind has changed.
          streakKindOf: ({ streak }) => streakPhase(streak, streakTime, streakConfig).kind,
          terms: search.terms,
          selectedIds: props.selectedIds,
          disabled,
          picker,
          actions,
        }}
        empty={whenEmpty()}
        onEndReached={search.loadMore}
      />
      {streakChat && streakConfig.enabled && (
        <StreakDetails
          meta={streakChat}
          title={titleOf(streakChat)}
          onClose={() => setStreakChatId(undefined)}
        />
      )}
    </View>
  );
}

/** Stays as it is when a message redraws the list below. */
const Tabs = memo(function Tabs({
  tabs,
  ...choice
}: {
  /**
   * The memo holds while this is the same array. A caller that builds the array anew on each
   * render loses the skip. `onChange` is a state setter, whose identity does not change.
   */
  tabs: readonly ChatTab[];
  active: ChatTab;
  onChange(tab: ChatTab): void;
}) {
  return <TabChips items={tabs.map((key) => ({ key, label: chatTabLabel(key) }))} {...choice} />;
});

/**
 * The text is held by `ChatList`, since the query also drives the rows. `picker` is taken out of
 * the props here and just chooses the placeholder.
 */
function OwnSearchField({
  picker,
  ...field
}: {
  picker: boolean;
  value: string;
  onChangeText(text: string): void;
}) {
  const placeholder = picker ? t("chats.forward.search") : t("chats.search.globalPlaceholder");
  return (
    <View style={styles.search}>
      <SearchField {...field} placeholder={placeholder} />
    </View>
  );
}

const styles = StyleSheet.create({
  area: { flex: 1 },
  tabs: { paddingBottom: spacing.xs },
  loading: { margin: spacing.xxl },
  search: { paddingHorizontal: spacing.lg, paddingVertical: spacing.sm },
});
