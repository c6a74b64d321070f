/*
 * Lets the user name a group, pick its members from the contacts and create it, then replaces this
 * screen with the new thread. The title and the chosen ids decide whether the button works, unless
 * a restriction on creating chats is active. Submitting ties a request id to that exact choice, so
 * repeating it sends the same id.
 */
import { useState } from "react";
import { activeCalmDown, CalmDownKind } from "../../foundation/errors/calmDown";
import { formatCallDate, formatCallTime } from "../../foundation/format/dates";
import { t } from "../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, spacing } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import { uuid } from "../../platform/random";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { useMainNavigation } from "../../routes/routes";
import { useAuthStore } from "../../session/account/authStore";
import { serverClock } from "../../session/serverClock";
import { KeyboardFrame } from "../../uikit/frames/KeyboardFrame";
import { PrimaryButton } from "../../uikit/UiKit";
import { canCreateGroup, groupActions } from "../actions/groupActions";
import { ContactPicker } from "../contacts/pick/ContactPicker";
import { useContactCards } from "../contacts/useContactCards";
import { GroupTitleField } from "./GroupTitleField";
import { replaceWithThread } from "./replaceWithThread";
import { useChosenPeople } from "./useChosenPeople";
import { useCommand } from "./useCommand";

export function CreateGroupScreen() {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const navigation = useMainNavigation();
  const contacts = useContactCards();
  const calmDowns = useAuthStore(({ user }) => user?.calmDowns);
  const [title, setTitle] = useState("");
  const { chosenIds, toggle } = useChosenPeople();
  const { busy, run } = useCommand({ once: true });
  // A retry after a lost answer must not make a second group, nor open the first for another choice.
  const [requestIds] = useState(() => new Map<string, string>());

  // Measured against the server's clock, so a wrong device clock does not end or prolong the
  // restriction. It is worked out during render, not by a timer.
  const restriction = activeCalmDown(calmDowns, CalmDownKind.ChatCreate, serverClock.now());
  const canCreate = canCreateGroup(title, chosenIds) && !restriction;

  function submit() {
    // The keyboard's submit key calls this as well and is not stopped by the disabled button.
    if (!canCreate) return;
    // Trimmed and sorted, so the same choice gives the same key: the title "Trip" with b and then
    // a chosen becomes "Trip", "a", "b" on three lines, just as with a chosen first. `toSorted`
    // copies, leaving the state array untouched.
    const choice = [title.trim(), ...chosenIds.toSorted()].join("\n");
    const requestId = requestIds.get(choice) ?? uuid();
    // Stored before the request is sent, so the id is still known if the answer never arrives.
    // Another title or another set of people gets an id of its own.
    requestIds.set(choice, requestId);
    void run(async () => {
      const conversationId = await groupActions.create(requestId, title.trim(), chosenIds);
      // Reached only once the group exists; a failed creation leaves the user here with the title
      // and choice intact.
      replaceWithThread(navigation, { conversationId, title: title.trim() });
    });
  }

  return (
    <KeyboardFrame>
      <View style={styles.title}>
        <GroupTitleField value={title} onChangeText={setTitle} onSubmitEditing={submit} />
      </View>
      <ContactPicker cards={contacts} chosenIds={chosenIds} onPress={toggle} />
      <View style={[styles.footer, { marginBottom: bottom }]}>
        {restriction && <Text style={styles.restriction}>{restrictionText(restriction.until)}</Text>}
        <PrimaryButton title={t("chats.createGroup")} disabled={!canCreate} loading={busy} onPress={submit} />
      </View>
    </KeyboardFrame>
  );
}

/**
 * Expects a date string that `Date.parse` understands and shows both day and time, as a
 * restriction may end within the day.
 */
function restrictionText(until: string): string {
  const end = Date.parse(until);
  return t("chats.createGroupRestrictedUntil", { date: `${formatCallDate(end)}, ${formatCallTime(end)}` });
}

const useStyles = makeStyles(({ colors }) => ({
  title: { paddingHorizontal: spacing.lg, paddingTop: spacing.sm },
  footer: { gap: spacing.sm, padding: spacing.lg },
  restriction: { color: colors.muted, fontSize: fontSize.sm, lineHeight: lineHeight.sm, textAlign: "center" },
}));
