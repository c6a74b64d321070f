/*
 * Holds the ways out of a group, all in the danger colour: leaving and reporting share one panel,
 * and deleting has its own, which the card shows to admins only. None of them navigates: once the
 * group is out of the store, the card closes by itself.
 */
import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { useTheme } from "../../../foundation/theme";
import { IconFlag, Panel, PanelDivider } from "../../../uikit/UiKit";
import { confirmDeleteChat } from "../../actions/chatCommands";
import { groupActions } from "../../actions/groupActions";
import { ReportDialog } from "../../reports/ReportDialog";
import { ActionRow } from "./ActionRow";
import { askFirst } from "./askFirst";

interface ExitProps {
  conversationId: string;
}

export function LeavePanel({ conversationId }: ExitProps) {
  const { colors } = useTheme();
  // The command is passed as a function, so nothing is sent until the user has confirmed.
  const leave = () =>
    askFirst(t("chats.leaveGroup"), t("chats.leaveGroupConfirm"), () => groupActions.leave(conversationId));
  return (
    <Panel>
      <ActionRow title={t("chats.leaveGroup")} titleColor={colors.danger} onPress={leave} />
      <Report conversationId={conversationId} />
    </Panel>
  );
}

function Report({ conversationId }: ExitProps) {
  const { colors } = useTheme();
  // The dialog is mounted only while this is true, so each opening starts it afresh, without
  // anything left from an earlier report.
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <PanelDivider />
      <ActionRow
        title={t("report.action")}
        titleColor={colors.danger}
        right={<IconFlag color={colors.danger} size={20} />}
        onPress={() => setOpen(true)}
      />
      {isOpen && <ReportDialog target={{ kind: "group", conversationId }} onClose={() => setOpen(false)} />}
    </>
  );
}

/**
 * Does not use askFirst as leaving does: the press hands the id straight to confirmDeleteChat.
 */
export function DeleteGroupPanel({ conversationId }: ExitProps) {
  const { colors } = useTheme();
  return (
    <Panel>
      <ActionRow
        title={t("chats.deleteGroup")}
        titleColor={colors.danger}
        onPress={() => confirmDeleteChat(conversationId)}
      />
    </Panel>
  );
}
