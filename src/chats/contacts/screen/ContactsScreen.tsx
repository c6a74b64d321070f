/*
 * Puts together the contacts screen: a spinner until the lists have been read, then the header,
 * tab chips, banners and either a list or an empty state. The stores supply three lists of cards,
 * from which the shown tab, the banners and the emptiness of the screen are derived on each
 * render. The search state lives here because both the banners and the list depend on it. Gaining
 * focus starts a background catch-up with the phone book, and a pull reads the lists again.
 */
import { useEffect, useState } from "react";
import { untilDone } from "../../../foundation/async/retries";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../../foundation/theme";
import {
  ActivityIndicator,
  RefreshControl,
  ScrollView,
  Text,
  View,
} from "../../../foundation/trackedToolkit";
import { useFocusEffect } from "../../../platform/navigation";
import { HeaderAction } from "../../../uikit/buttons/HeaderAction";
import { ScreenHeader, TabChips } from "../../../uikit/UiKit";
import { AddContactModal } from "../add/AddContactModal";
import { useContactsStore } from "../contactsStore";
import { useContactCards, usePersonCards } from "../useContactCards";
import { PhoneBanner, PinnedInvite } from "./banners";
import { ContactList } from "./ContactList";
import { NoContacts, useHasPhoneNumber } from "./NoContacts";
import { catchUpWithPhoneBook } from "./phoneBookCatchUp";
import { type CardsByTab, type ContactsTab, contactsTabs, resolveContactsBanners } from "./screenRules";
import { useContactsSearch } from "./useContactsSearch";
import { usePullToRefresh } from "./usePullToRefresh";

export function ContactsScreen() {
  const { colors } = useTheme();
  const styles = useStyles();
  // The last tab pressed, not necessarily the one shown; see `tab` below.
  const [chosenTab, setChosenTab] = useState<ContactsTab>("contacts");
  const [isAdding, setAdding] = useState(false);
  const [bannersHeight, setBannersHeight] = useState(0);
  const isLoading = useIsUnread();
  const hasVerifiedPhone = useHasPhoneNumber();
  const cards = useCardsByTab();
  const screenEmpty = Object.values(cards).every((list) => list.length === 0);
  // Without cards there is no list to search, so the search is switched off and the tab bar stays.
  const search = useContactsSearch(!screenEmpty);
  const { pulling, loadError, pull } = usePullToRefresh();
  useFocusEffect(catchUpWithPhoneBook);

  // The choice itself is kept: with "incoming" chosen and its list emptied the contacts are shown,
  // and a new request brings the incoming tab back.
  const tab = cards[chosenTab].length > 0 ? chosenTab : "contacts";
  const { phoneBanner, pinnedInvite, moreInvites } = resolveContactsBanners({
    hasVerifiedPhone,
    incoming: cards.incoming,
    onAllTab: tab === "contacts",
    searching: search.searching,
    screenEmpty,
  });
  // One element serves both branches below, so an empty screen can be pulled as well.
  const refreshControl = <RefreshControl refreshing={pulling} onRefresh={pull} tintColor={colors.brand} />;
  const startAdding = () => setAdding(true);

  return (
    <View style={styles.screen}>
      {isLoading ? (
        <ActivityIndicator size="large" color={colors.brand} style={styles.fill} />
      ) : (
        <>
          <ScreenHeader
            title={t("contacts.title")}
            right={<HeaderAction label={t("contacts.add")} onPress={startAdding} />}
          />
          <TabChips<ContactsTab> items={contactsTabs(cards)} active={tab} onChange={setChosenTab} />
          {loadError ? <Text style={styles.error}>{loadError}</Text> : null}
          <ScrollView
            style={styles.banners}
            onLayout={({ nativeEvent }) => {
              // During a search the banners are gone and the measured height would shrink to
              // nothing. The list needs the height from before, to add that much room at its
              // bottom.
              if (!search.searching) setBannersHeight(nativeEvent.layout.height);
            }}
          >
            {phoneBanner && <PhoneBanner />}
            {pinnedInvite && (
              <PinnedInvite
                card={pinnedInvite}
                more={moreInvites}
                onShowAll={() => setChosenTab("incoming")}
              />
            )}
          </ScrollView>
          {screenEmpty ? (
            <ScrollView refreshControl={refreshControl} contentContainerStyle={styles.fill}>
              <NoContacts onFind={startAdding} />
            </ScrollView>
          ) : (
            <ContactList
              tab={tab}
              cards={cards[tab]}
              search={search}
              bannersHeight={bannersHeight}
              refreshControl={refreshControl}
            />
          )}
        </>
      )}
      <AddContactModal visible={isAdding} onClose={() => setAdding(false)} />
    </View>
  );
}

/** Nobody is claimed to be missing before the lists have been read, and so they are asked for until they have. */
function useIsUnread(): boolean {
  // False until the snapshot has been read, so a snapshot that already holds loaded lists causes
  // no request here.
  const isMissing = useContactsStore((state) => state.hydrated && !state.everLoaded);
  useEffect(() => {
    // The value returned by `untilDone` becomes the cleanup of the effect, run once the lists are
    // there or the screen unmounts.
    if (isMissing) return untilDone(useContactsStore.getState().refresh, "[contacts] списки не прочитаны:");
  }, [isMissing]);
  // Wider than `isMissing`: the time before the snapshot is read counts as unread too, though
  // nothing is requested then.
  return useContactsStore((state) => !state.hydrated || !state.everLoaded);
}

/**
 * The object is new on each render, but the lists inside are memoized, which keeps the memos in
 * the list below effective. Requests get no phone book names.
 */
function useCardsByTab(): CardsByTab {
  return {
    contacts: useContactCards(),
    sent: usePersonCards(useContactsStore((state) => state.outgoing)),
    incoming: usePersonCards(useContactsStore((state) => state.incoming)),
  };
}

const useStyles = makeStyles(({ colors }) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  fill: { flexGrow: 1 },
  banners: { flexGrow: 0 },
  error: {
    paddingHorizontal: spacing.lg,
    paddingBottom: spacing.sm,
    color: colors.danger,
    fontSize: fontSize.sm,
  },
}));
