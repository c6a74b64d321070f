/*
 * Draws one tab of people as a scrolling list with a search bar sliding over its top. The caller
 * hands in the cards of the current tab and the shared search state; the list narrows the cards by
 * the filter and renders the rest with the row component of that tab. Scroll offsets go back into
 * the search state, which decides whether the bar is shown. Online state is requested for the
 * contacts tab alone.
 */
import { type ReactElement, useMemo } from "react";
import { t } from "../../../foundation/i18n/translate";
import { makeStyles, spacing } from "../../../foundation/theme";
import {
  FlatList,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  type RefreshControlProps,
  View,
} from "../../../foundation/trackedToolkit";
import { SlidingTopBar } from "../../../uikit/frames/SlidingTopBar";
import { EmptyState, SearchField } from "../../../uikit/UiKit";
import { useVisiblePresence } from "../../presence/useVisiblePresence";
import { PanelRow } from "../PanelRow";
import { matchesCard, type PersonCard } from "../personCards";
import { NoContacts } from "./NoContacts";
import { ContactRow, InviteRow, SentRow } from "./personRows";
import type { ContactsTab } from "./screenRules";
import type { ContactsSearch } from "./useContactsSearch";

/**
 * The two spacings repeat the vertical padding of `searchBar` below, so a change there has to be
 * made here too, or the first match slides under the bar.
 */
const SEARCH_BAR_HEIGHT = 46 + spacing.md + spacing.sm;
/**
 * A search hides the tab bar and the banners, which makes the list taller. Without as much extra room a short list would
 * then spring back to its top.
 */
const TAB_BAR_ROOM = 96;
const SCROLL_THROTTLE_MS = 32;
/** In a low window the banners above give way to this much of the list. */
const TWO_ROWS_HEIGHT = 148;

/**
 * Keyed by tab, so a new member of ContactsTab needs its row component here before `ROWS[tab]`
 * compiles.
 */
const ROWS = { contacts: ContactRow, sent: SentRow, incoming: InviteRow };

interface ContactListProps {
  tab: ContactsTab;
  cards: readonly PersonCard[];
  /**
   * Owned by the screen, which also reads `searching` to hide its banners.
   */
  search: ContactsSearch;
  /** While they are shown. */
  bannersHeight: number;
  refreshControl: ReactElement<RefreshControlProps>;
}

export function ContactList({ tab, cards, search, bannersHeight, refreshControl }: ContactListProps) {
  const styles = useStyles();
  const { filter, searching } = search;
  const rows = useMemo(() => cards.filter((card) => matchesCard(card, filter)), [cards, filter]);
  // Takes the unfiltered cards, so typing in the search field does not change the set of ids being
  // watched.
  const presence = useContactsPresence(tab, cards);
  const Row = ROWS[tab];
  // Also attached to the end of a drag and of momentum, because the throttled scroll events may
  // leave out the offset at which the list comes to rest.
  const noteScroll = ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) =>
    search.noteOffset(nativeEvent.contentOffset.y);

  // The row key joins the user id with the index, so a user listed twice still gets two distinct
  // keys. The top padding depends on the filter, not on `searching`: a bar opened by scrolling
  // leaves the content where it is, while filtered results start below the bar.
  return (
    <View style={styles.area}>
      <SlidingTopBar visible={searching}>
        <View style={styles.searchBar}>
          <SearchField {...search.field} placeholder={t("contacts.searchPlaceholder")} />
        </View>
      </SlidingTopBar>
      <FlatList
        {...presence}
        testID="contactList"
        data={rows}
        keyExtractor={({ userId }, index) => `${userId}:${index}`}
        renderItem={({ item, index }) => (
          <PanelRow index={index} count={rows.length} style={tab === "incoming" && styles.invites}>
            <Row card={item} />
          </PanelRow>
        )}
        ListEmptyComponent={
          filter ? (
            <EmptyState title={t("contacts.notFoundTitle")} hint={t("contacts.notFoundHint")} />
          ) : (
            <NoContacts />
          )
        }
        refreshControl={refreshControl}
        keyboardShouldPersistTaps="handled"
        scrollEventThrottle={SCROLL_THROTTLE_MS}
        onScroll={noteScroll}
        onScrollEndDrag={noteScroll}
        onMomentumScrollEnd={noteScroll}
        contentContainerStyle={[
          styles.content,
          filter !== "" && styles.belowSearchBar,
          searching && { paddingBottom: TAB_BAR_ROOM + bannersHeight },
        ]}
      />
    </View>
  );
}

/** Rows of requests show no online state, so no presence is requested on their tabs. */
function useContactsPresence(tab: ContactsTab, cards: readonly PersonCard[]) {
  const showsOnline = tab === "contacts";
  // Memoized to keep the same array between renders while the cards stay the same.
  const userIds = useMemo(() => (showsOnline ? cards.map(({ userId }) => userId) : []), [showsOnline, cards]);
  return useVisiblePresence<PersonCard>(userIds, {
    userIdOf: ({ userId }) => (showsOnline ? userId : undefined),
  });
}

const useStyles = makeStyles(({ colors }) => ({
  area: { flex: 1, minHeight: TWO_ROWS_HEIGHT, overflow: "hidden" },
  searchBar: { paddingHorizontal: spacing.lg, paddingTop: spacing.sm, paddingBottom: spacing.md },
  content: { flexGrow: 1, paddingTop: spacing.xs, paddingBottom: spacing.lg },
  belowSearchBar: { paddingTop: SEARCH_BAR_HEIGHT },
  invites: { backgroundColor: colors.inviteBg },
}));
