/*
 * Gives an admin the three ways to manage an open group: rename it, add people and show its
 * invite. Rename and AddMembers each keep their own open state and their own useCommand, so one
 * being busy does not affect the other. Both send through groupActions and close only when the
 * promise succeeds; after a failure the dialog stays with what was entered. The group itself is
 * only read from props here.
 */
import { useState } from "react";
import type { ConversationMeta } from "../../../chatdata/model/conversation";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing } from "../../../foundation/theme";
import { Text, View } from "../../../foundation/trackedToolkit";
import { DialogModal } from "../../../uikit/modals/DialogModal";
import { TitledModal } from "../../../uikit/modals/TitledModal";
import { Panel, PanelDivider, PrimaryButton } from "../../../uikit/UiKit";
import { groupActions } from "../../actions/groupActions";
import { ContactPicker } from "../../contacts/pick/ContactPicker";
import { useContactCards } from "../../contacts/useContactCards";
import { GroupTitleField } from "../GroupTitleField";
import { useChosenPeople } from "../useChosenPeople";
import { useCommand } from "../useCommand";
import { ActionRow } from "./ActionRow";
import { Invite } from "./Invite";
import { useMemberName } from "./useMemberName";

interface GroupProps {
  group: ConversationMeta;
}

export function AdminPanel({ group }: GroupProps) {
  return (
    <Panel>
      <Rename group={group} />
      <PanelDivider />
      <AddMembers group={group} />
      <PanelDivider />
      <Invite conversationId={group.id} />
    </Panel>
  );
}

function Rename({ group }: GroupProps) {
  const styles = useStyles();
  const [isOpen, setOpen] = useState(false);
  const [text, setText] = useState("");
  const { busy, run } = useCommand();
  const title = text.trim();
  const close = () => setOpen(false);

  // The field is filled at each opening, so an edit abandoned earlier does not come back and a
  // title changed meanwhile is shown.
  function open() {
    setText(group.title ?? "");
    setOpen(true);
  }

  function save() {
    // The return key gets here even when the button is disabled: a title of spaces trims to an
    // empty string and is not sent.
    if (title) void run(() => groupActions.rename(group.id, title).then(close));
  }

  return (
    <>
      <ActionRow title={t("chats.renameGroup")} chevron onPress={open} />
      <DialogModal visible={isOpen} onClose={close}>
        <Text accessibilityRole="header" style={styles.dialogTitle}>
          {t("chats.renameGroup")}
        </Text>
        <GroupTitleField flush autoFocus value={text} onChangeText={setText} onSubmitEditing={save} />
        <PrimaryButton title={t("common.save")} disabled={!title} loading={busy} onPress={save} />
      </DialogModal>
    </>
  );
}

function AddMembers({ group }: GroupProps) {
  const styles = useStyles();
  const [isOpen, setOpen] = useState(false);
  const { chosenIds, toggle, clear } = useChosenPeople();
  const { busy, run } = useCommand();
  const nameOf = useMemberName();
  // Without a member list the set is empty, and then all contacts are offered.
  const memberIds = new Set(group.members?.map(({ userId }) => userId));
  const addable = useContactCards().filter(({ userId }) => !memberIds.has(userId));
  // A chosen person may join by invite meanwhile; their row is then gone, so they are dropped from the choice
  // here.
  const newcomers = chosenIds.filter((userId) => !memberIds.has(userId));
  const close = () => setOpen(false);

  // The choice is cleared on opening, not on closing, so each visit starts empty, while a failed
  // attempt, which does not close the sheet, keeps it.
  function open() {
    clear();
    setOpen(true);
  }

  function add() {
    // These people have no name in the group yet, so only the id is given and the name comes from
    // the person lookup.
    const members = newcomers.map((userId) => ({ userId, name: nameOf({ userId }) }));
    return run(() => groupActions.addMembers(group.id, members).then(close));
  }

  return (
    <>
      <ActionRow title={t("chats.addParticipants")} chevron onPress={open} />
      <TitledModal visible={isOpen} title={t("chats.addParticipants")} onClose={close}>
        <ContactPicker cards={addable} chosenIds={chosenIds} onPress={toggle} />
        <View style={styles.footer}>
          <PrimaryButton
            title={t("chats.addParticipants")}
            disabled={newcomers.length === 0}
            loading={busy}
            onPress={add}
          />
        </View>
      </TitledModal>
    </>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  dialogTitle: {
    color: colors.ink,
    fontSize: fontSize.lg,
    fontWeight: fontWeight.bold,
  },
  footer: { padding: spacing.lg },
}));
