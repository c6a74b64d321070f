import { resolveHistoryName } from "../../chats/contacts/displayNames";
import { usePersonLookup } from "../../chats/contacts/personLookup";
import { loadPhoneBookNames } from "../../chats/phoneBook/names";
import { bestEffort } from "../../foundation/async/bestEffort";
import { t } from "../../foundation/i18n/translate";
import { avatarSize, fontSize, fontWeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { FlatList, Pressable, Text, View } from "../../foundation/trackedToolkit";
import { useFocusEffect } from "../../platform/navigation";
import { useMainNavigation } from "../../routes/routes";
import { confirmDestructive } from "../../uikit/modals/confirmDestructive";
import { EmptyState, IconPhone, PanelDivider, ScreenHeader, SecondaryButton } from "../../uikit/UiKit";
import { clearCallHistory } from "../signalling/runner";
import { useCallHistoryStore } from "../state/callHistoryStore";
import { CallRow } from "./CallRow";
import { useMarkSeen } from "./useMarkSeen";

export function CallsScreen() {
  const styles = useStyles();
  const entries = useCallHistoryStore((state) => state.entries);
  const personOf = usePersonLookup();
  useFocusEffect(loadNames);
  useMarkSeen();

  return (
    <View style={styles.screen}>
      <ScreenHeader title={t("tabs.calls")} right={entries.length > 0 && <ClearAction />} />
      {entries.length === 0 ? (
        <NoCalls />
      ) : (
        <FlatList
          data={entries}
          keyExtractor={(entry) => entry.callId}
          ItemSeparatorComponent={Divider}
          renderItem={({ item }) => {
            const { card, bookName } = personOf(item.peerUserId);
            return <CallRow entry={item} name={resolveHistoryName(item, card, bookName)} />;
          }}
        />
      )}
    </View>
  );
}

function loadNames(): void {
  bestEffort(loadPhoneBookNames());
}

function Divider() {
  return <PanelDivider inset={spacing.lg + avatarSize.row + spacing.md} />;
}

function ClearAction() {
  const styles = useStyles();
  const ask = () =>
    confirmDestructive(
      { title: t("calls.clearTitle"), message: t("calls.clearMessage"), button: t("calls.clear") },
      () => bestEffort(clearCallHistory(), "[call] история не очистилась:"),
    );
  return (
    <Pressable
      accessibilityRole="button"
      hitSlop={12}
      onPress={ask}
      style={({ pressed }) => pressed && styles.pressed}
    >
      <Text style={styles.clear}>{t("calls.clear")}</Text>
    </Pressable>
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

const useStyles = makeStyles(({ colors }) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  clear: { color: colors.brand, fontSize: fontSize.md, fontWeight: fontWeight.semibold },
  pressed: { opacity: 0.6 },
}));
