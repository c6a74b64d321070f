/*
 * Shows the people whom the user has blocked, page by page, and lets each be unblocked after a
 * question. All data and changes come from `useBlockedUsers`; the screen only chooses between the
 * spinner, the rows and the two notices for an empty list. The rows join into one panel, for which
 * each is told its index and the number of rows.
 */
import { t } from "../../foundation/i18n/translate";
import { makeStyles, spacing, useTheme } from "../../foundation/theme";
import { ActivityIndicator, Alert, FlatList, RefreshControl, View } from "../../foundation/trackedToolkit";
import { useMainNavigation } from "../../routes/routes";
import { EmptyState, IconShield, ListRow, SecondaryButton, UserAvatar } from "../../uikit/UiKit";
import type { UserCard } from "../../wire/records";
import { knownName } from "../contacts/displayNames";
import { PanelRow, PERSON_AVATAR_SIZE } from "../contacts/PanelRow";
import { handleOf } from "../contacts/personCards";
import { useBlockedUsers } from "./useBlockedUsers";

/** In heights of the visible list. */
const LOAD_MORE_DISTANCE = 0.4;

export function BlockedUsersScreen() {
  const { colors } = useTheme();
  const styles = useStyles();
  const { users, loading, refreshing, loadingMore, refresh, loadMore, unblock } = useBlockedUsers();

  // The hook raises `loading` anew whenever the screen gains focus, so the spinner replaces the
  // list then. Pulling to refresh leaves the rows in view.
  if (loading) return <ActivityIndicator size="large" color={colors.brand} style={styles.page} />;
  // Without rows, `users` tells the two cases apart: an empty array means that nobody is blocked,
  // undefined that the list could not be read. The next page is asked for 0.4 of the visible
  // height before the end, which is 320 points in a list 800 high.
  return (
    <FlatList
      data={users}
      keyExtractor={({ id }) => id}
      renderItem={({ item, index }) => (
        <PanelRow index={index} count={users?.length ?? 0}>
          <BlockedRow user={item} onUnblock={() => unblock(item.id)} />
        </PanelRow>
      )}
      ListEmptyComponent={users ? NobodyBlocked : NotLoaded}
      ListFooterComponent={
        loadingMore ? <ActivityIndicator color={colors.brand} style={styles.more} /> : undefined
      }
      refreshControl={
        <RefreshControl
          refreshing={refreshing}
          onRefresh={refresh}
          tintColor={colors.brand}
          colors={[colors.brand]}
        />
      }
      onEndReached={loadMore}
      onEndReachedThreshold={LOAD_MORE_DISTANCE}
      style={styles.page}
      contentContainerStyle={styles.content}
    />
  );
}

function BlockedRow({ user, onUnblock }: { user: UserCard; onUnblock(): unknown }) {
  const { navigate } = useMainNavigation();
  // The fallback covers null and undefined, but not an empty name.
  const name = knownName({ card: user }) ?? t("common.noName");
  // Cancel has no handler, so only the second button changes anything. A failure needs no handling
  // here, as the hook shows its own alert.
  const askToUnblock = () =>
    Alert.alert(t("contacts.unblockConfirmTitle"), name, [
      { text: t("common.cancel"), style: "cancel" },
      { text: t("contacts.unblock"), onPress: onUnblock },
    ]);
  return (
    <ListRow
      variant="flat"
      title={name}
      subtitle={handleOf(user)}
      subtitleLines={1}
      left={<UserAvatar userId={user.id} name={name} size={PERSON_AVATAR_SIZE} />}
      right={<SecondaryButton compact title={t("contacts.unblock")} onPress={askToUnblock} />}
      onPress={() => navigate("UserCard", { userId: user.id })}
    />
  );
}

/**
 * This and `NotLoaded` are passed to the list as component types. Declared outside the screen,
 * they keep their identity between renders and are not mounted anew.
 */
function NobodyBlocked() {
  return <Notice title={t("contacts.blockedEmptyTitle")} hint={t("contacts.blockedEmptyHint")} />;
}

function NotLoaded() {
  return <Notice title={t("contacts.blockedLoadFailed")} />;
}

/**
 * The props are spread into `EmptyState` as they come, so a notice without a hint passes none.
 */
function Notice(text: { title: string; hint?: string }) {
  const { colors } = useTheme();
  return (
    <View style={useStyles().empty}>
      <EmptyState icon={<IconShield color={colors.brand} size={30} />} {...text} />
    </View>
  );
}

/**
 * `flexGrow` in `content` stretches the content to the height of the list, which gives `empty` the
 * room to centre its notice.
 */
const useStyles = makeStyles(({ colors }) => ({
  page: { flex: 1, backgroundColor: colors.background },
  content: { flexGrow: 1, paddingVertical: spacing.md },
  empty: { flex: 1, justifyContent: "center" },
  more: { padding: spacing.lg },
}));
