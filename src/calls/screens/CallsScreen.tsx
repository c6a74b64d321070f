/*
 * Lists the call history, with a way to clear it and a hint when it is empty. The entries come
 * from the history store, and each row gets its name at render time from the entry, the person's
 * card and the phone book. Gaining focus loads the phone book names and marks the calls as seen.
 * Clearing goes through a question first, and the emptied store then swaps the rows for the hint.
 */
import { resolveHistoryName } from "../../chats/contacts/displayNames";
import { usePersonLookup } from "../../chats/contacts/personLookup";
import { loadPhoneBookNames } from "../../chats/phoneBook/names";
import { bestEffort } from "../../foundation/async/bestEffort";
import { nextMidnight } from "../../foundation/format/dates";
import { t } from "../../foundation/i18n/translate";
import { avatarSize, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { FlatList, View } from "../../foundation/trackedToolkit";
import { useFocusEffect } from "../../platform/navigation";
import { useMainNavigation } from "../../routes/routes";
import { HeaderAction } from "../../uikit/buttons/HeaderAction";
import { confirmDestructive } from "../../uikit/modals/confirmDestructive";
import { useSteppingClock } from "../../uikit/timers/useSteppingClock";
import { EmptyState, IconPhone, PanelDivider, ScreenHeader, SecondaryButton } from "../../uikit/UiKit";
import { clearCallHistory } from "../signalling/runner";
import { useCallHistoryStore } from "../state/callHistoryStore";
import { CallRow } from "./CallRow";
import { useMarkSeen } from "./useMarkSeen";

export function CallsScreen() {
  const styles = useStyles();
  const entries = useCallHistoryStore((state) => state.entries);
  const personOf = usePersonLookup();
  // The clock steps at midnight and not every second: the rows need a new time only when a day
  // such as "today" turns into "yesterday".
  const now = useSteppingClock(nextMidnight);
  // The callback stands outside the component, so it stays the same function between renders and
  // the focus effect does not run again on each of them.
  useFocusEffect(loadNames);
  useMarkSeen();

  return (
    <View style={styles.screen}>
      <ScreenHeader
        title={t("tabs.calls")}
        right={entries.length > 0 && <HeaderAction label={t("calls.clear")} onPress={askToClear} />}
      />
      <FlatList
        data={entries}
        keyExtractor={(entry) => entry.callId}
        ItemSeparatorComponent={Divider}
        renderItem={({ item }) => {
          const { card, bookName } = personOf(item.peerUserId);
          return <CallRow entry={item} name={resolveHistoryName(item, card, bookName)} now={now} />;
        }}
        ListEmptyComponent={NoCalls}
        contentContainerStyle={styles.list}
      />
    </View>
  );
}

/**
 * Returns nothing on purpose, since a focus effect takes a returned value for its cleanup, and a
 * promise is not one.
 */
function loadNames(): void {
  bestEffort(loadPhoneBookNames());
}

function Divider() {
  // The avatar's part of the inset is the size that CallRow gives its avatar, so the two must
  // change together.
  return <PanelDivider inset={spacing.lg + avatarSize.row + spacing.md} />;
}

/**
 * The history is touched only in the callback of the question. A failure to clear goes to
 * bestEffort with its message.
 */
function askToClear(): void {
  confirmDestructive(
    { title: t("calls.clearTitle"), message: t("calls.clearMessage"), button: t("calls.clear") },
    () => bestEffort(clearCallHistory(), "[call] история не очистилась:"),
  );
}

function NoCalls() {
  const { colors } = useTheme();
  const navigation = useMainNavigation();
  return (
    <EmptyState
      icon={<IconPhone size={32} color={colors.brand} />}
      title={t("calls.emptyTitle")}
      hint={t("calls.emptyHint")}
      primaryAction={
        <SecondaryButton
          title={t("calls.goToContacts")}
          onPress={() => navigation.navigate("Main", { screen: "Contacts" })}
        />
      }
    />
  );
}

/**
 * Growing the content lets the empty state take the full height of the list.
 */
const useStyles = makeStyles(({ colors }) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  list: { flexGrow: 1 },
}));
