/*
 * Finds users by name and sends them contact requests. Text typed in the field goes to the search
 * hook, which hands back the results, the running flag and the flag for an empty outcome that this
 * modal draws. Pressing the button of a result invites that user and then takes the row off the
 * list. The search state belongs to the modal component and not to what it shows, so closing has
 * to reset it.
 */
import { alertFailure } from "../../../foundation/errors/alertFailure";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../../foundation/theme";
import { ActivityIndicator, Alert, FlatList, Text, View } from "../../../foundation/trackedToolkit";
import { TitledModal } from "../../../uikit/modals/TitledModal";
import { ListRow, SearchField, UserAvatar } from "../../../uikit/UiKit";
import type { UserCard } from "../../../wire/records";
import { contactActions } from "../../actions/contactActions";
import { PanelRow, PERSON_AVATAR_SIZE } from "../PanelRow";
import { handleOf } from "../personCards";
import { RowButton } from "../RowButton";
import { useUserSearch } from "./useUserSearch";

interface AddContactModalProps {
  visible: boolean;
  onClose(): void;
}

export function AddContactModal({ visible, onClose }: AddContactModalProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  const search = useUserSearch();

  // Hiding the modal does not by itself empty the hook's state. The empty text is below the
  // minimum query length, so it also clears the old answer and stops a search that is still
  // running.
  function close() {
    search.changeText("");
    onClose();
  }

  // The row goes only after the server has accepted the invitation. On a failure it stays in the
  // list, so the same person can be invited again.
  async function invite({ id, userName }: UserCard) {
    try {
      await contactActions.invite(id);
      Alert.alert(t("common.done"), t("contacts.inviteSent", { userName }));
      search.drop(id);
    } catch (error) {
      alertFailure(error, t("contacts.inviteSendFailed"));
    }
  }

  return (
    <TitledModal visible={visible} title={t("contacts.findTitle")} onClose={close}>
      <View style={styles.searchRow}>
        <SearchField
          autoFocus
          value={search.text}
          onChangeText={search.changeText}
          placeholder={t("contacts.searchUsernamePlaceholder")}
        />
        {search.running && <ActivityIndicator color={colors.muted} style={styles.spinner} />}
      </View>
      <FlatList
        data={search.results}
        keyExtractor={({ id }) => id}
        renderItem={({ item, index }) => (
          <PanelRow index={index} count={search.results.length}>
            <FoundUser user={item} onInvite={() => invite(item)} />
          </PanelRow>
        )}
        ListFooterComponent={
          search.foundNobody ? <Text style={styles.nobody}>{t("contacts.nobodyFound")}</Text> : undefined
        }
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={styles.results}
      />
    </TitledModal>
  );
}

function FoundUser({ user, onInvite }: { user: UserCard; onInvite(): Promise<void> }) {
  return (
    <ListRow
      variant="flat"
      testID={`found-${user.userName}`}
      title={user.displayName}
      subtitle={handleOf(user)}
      left={<UserAvatar userId={user.id} name={user.displayName} size={PERSON_AVATAR_SIZE} />}
      right={<RowButton title={t("contacts.add")} onPress={onInvite} />}
    />
  );
}

/**
 * The spinner is positioned absolutely, so the search field keeps its size when it comes and goes.
 */
const useStyles = makeStyles(({ colors }) => ({
  searchRow: { marginHorizontal: spacing.lg, marginBottom: spacing.md, justifyContent: "center" },
  spinner: { position: "absolute", right: spacing.md },
  results: { paddingBottom: spacing.lg },
  nobody: { padding: spacing.xl, color: colors.muted, fontSize: fontSize.md, textAlign: "center" },
}));
