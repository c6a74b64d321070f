/*
 * Lists the members of a group with their roles and online state. A tap opens the person's card; a
 * long press by someone who may manage the group opens a menu to change the role or remove the
 * member. A single held member drives that menu: it decides both whether the sheet is visible and
 * what it contains. The menu's commands go to groupActions, and the list changes when a new group
 * arrives in props.
 */
import { Fragment, useMemo, useState } from "react";
import { otherMemberIds } from "../../../chatdata/conversations/groupRules";
import type { ConversationMeta, Member } from "../../../chatdata/model/conversation";
import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { useMainNavigation } from "../../../routes/routes";
import { useMyUserId } from "../../../session/account/myUserId";
import { MessageActionSheet } from "../../../uikit/modals/MessageActionSheet";
import { closingFirst, type SheetAction } from "../../../uikit/modals/SheetItem";
import {
  Badge,
  IconShield,
  IconShieldOff,
  IconUserMinus,
  ListRow,
  Panel,
  PanelDivider,
  UserAvatar,
} from "../../../uikit/UiKit";
import { groupActions } from "../../actions/groupActions";
import { PERSON_AVATAR_SIZE } from "../../contacts/PanelRow";
import { useVisiblePresence } from "../../presence/useVisiblePresence";
import { runCommand } from "../useCommand";
import { useMemberName } from "./useMemberName";

/** The page tells nobody which rows are in view, so this many members are watched from the start. */
const WATCHED_MEMBERS = 100;

export function MemberList({ group, canManage }: { group: ConversationMeta; canManage: boolean }) {
  const navigation = useMainNavigation();
  const me = useMyUserId();
  const nameOf = useMemberName();
  // The member whose menu is open, as they were at the long press; undefined means that no menu is
  // open.
  const [held, setHeld] = useState<Member>();
  // Memoized so that the presence hook gets the same array while the group and the user stay the
  // same, for example when only the menu opens or closes. The user's own id is not watched, and
  // their row shows no online mark either.
  const others = useMemo(() => otherMemberIds(group, me), [group, me]);
  useVisiblePresence(others, { initialBatch: WATCHED_MEMBERS });

  const release = () => setHeld(undefined);
  const menu = held ? memberMenu(group.id, held, nameOf(held)) : [];

  return (
    <Panel style={{ paddingVertical: spacing.xs }}>
      {group.members?.map((member, index) => {
        // The divider inside each row but the first is inset by the left spacing, the avatar and
        // the gap after it, so it has to follow any change of the avatar size.
        const { userId, role } = member;
        const name = nameOf(member);
        return (
          <Fragment key={userId}>
            {index > 0 && <PanelDivider inset={spacing.lg + PERSON_AVATAR_SIZE + spacing.md} />}
            <ListRow
              variant="flat"
              dense
              testID="groupMember"
              title={name}
              left={
                <UserAvatar
                  userId={userId}
                  name={name}
                  size={PERSON_AVATAR_SIZE}
                  showOnline={userId !== me}
                />
              }
              right={role === "admin" && <Badge label={t("chats.adminBadge")} tone="accent" />}
              onPress={() => navigation.navigate("UserCard", { userId })}
              // Always given: without it, lifting the finger after a long press would count as a tap.
              onLongPress={() => canManage && userId !== me && setHeld(member)}
            />
          </Fragment>
        );
      })}
      <MessageActionSheet
        visible={held !== undefined}
        items={closingFirst(release, menu)}
        onClose={release}
      />
    </Panel>
  );
}

/**
 * Builds the two entries for somebody else's row. The user's own row never opens the menu, so
 * nobody changes their own role or removes themselves here; leaving has its own panel.
 */
function memberMenu(conversationId: string, { userId, role }: Member, name: string): SheetAction[] {
  const isAdmin = role === "admin";
  const member = { userId, name };
  return [
    {
      label: isAdmin ? t("chats.revokeAdmin") : t("chats.makeAdmin"),
      Icon: isAdmin ? IconShieldOff : IconShield,
      // The role is switched between two values: an admin becomes a member, anyone else an admin.
      // Label and icon follow the same isAdmin, so they have to be changed together with it.
      onPress: () =>
        runCommand(groupActions.setMemberRole(conversationId, member, isAdmin ? "member" : "admin")),
    },
    {
      label: t("chats.removeParticipant"),
      Icon: IconUserMinus,
      destructive: true,
      // The resolved name travels with the id, as it does for the role change.
      onPress: () => runCommand(groupActions.removeMember(conversationId, member)),
    },
  ];
}
