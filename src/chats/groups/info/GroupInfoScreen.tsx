/*
 * Shows the card of one group, read live from the chat store by the id in the route. On focus it
 * asks for a fresh copy, and it closes itself once the group is no longer in the store. GroupCard
 * works out the user's rights once and passes them down, so the header, the admin panel and the
 * member list agree on them.
 */
import { useCallback } from "react";
import { useChatStore } from "../../../chatdata/chatData";
import { isClosedGroup, isGroupAdmin } from "../../../chatdata/conversations/groupRules";
import type { ConversationMeta } from "../../../chatdata/model/conversation";
import { fetchConversation } from "../../../engine/chatEngine";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { spacing } from "../../../foundation/theme";
import { ScrollView } from "../../../foundation/trackedToolkit";
import { useFocusEffect } from "../../../platform/navigation";
import { useSafeAreaInsets } from "../../../platform/safeArea";
import { StreakVisibilityRow } from "../../../profile/streaks/StreakVisibilityRow";
import { SharedMediaSection } from "../../../rendering/sharedMedia/SharedMediaSection";
import { useRouteParams } from "../../../routes/routes";
import { useCloseWhen } from "../../../routes/useCloseWhen";
import { useMyUserId } from "../../../session/account/myUserId";
import { useStreaksEnabled } from "../../../session/config/appConfigStore";
import { Panel } from "../../../uikit/UiKit";
import { setChatStreakHidden } from "../../actions/chatCommands";
import { resolveChatTitle } from "../../contacts/displayNames";
import { AdminPanel } from "./AdminPanel";
import { DeleteGroupPanel, LeavePanel } from "./exits";
import { GroupHeader } from "./GroupHeader";
import { MemberList } from "./MemberList";

export function GroupInfoScreen() {
  const { conversationId } = useRouteParams<"GroupInfo">();
  const group = useChatStore((state) => state.conversations[conversationId]);

  // Runs each time the screen gains focus, so returning from another screen refreshes the card as
  // well. The callback has to be memoized: a new function on each render would start a new fetch
  // each time.
  useFocusEffect(
    useCallback(() => {
      bestEffort(
        fetchConversation(conversationId),
        `[chat] не удалось обновить карточку группы ${conversationId}:`,
      );
    }, [conversationId]),
  );

  // The user has left the group or deleted it, or was removed.
  useCloseWhen(group === undefined);

  // The group can be gone while the card is still on the stack, for example under another screen,
  // so there has to be a way to render nothing. GroupCard is a separate component so that its
  // hooks can count on a group.
  return group ? <GroupCard group={group} /> : null;
}

function GroupCard({ group }: { group: ConversationMeta }) {
  const { bottom } = useSafeAreaInsets();
  const me = useMyUserId();
  const name = resolveChatTitle(group);
  const isAdmin = isGroupAdmin(group, me);
  // Kept apart from isAdmin because a closed group can no longer be managed but can still be
  // deleted by its admin: the panel at the end asks for isAdmin only.
  const canManage = isAdmin && !isClosedGroup(group);

  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={{ paddingBottom: bottom + spacing.xl }}
    >
      <GroupHeader group={group} name={name} canManage={canManage} />
      {canManage && <AdminPanel group={group} />}
      <SharedMediaSection conversationId={group.id} title={name} />
      <StreakPanel group={group} />
      <MemberList group={group} canManage={canManage} />
      <LeavePanel conversationId={group.id} />
      {isAdmin && <DeleteGroupPanel conversationId={group.id} />}
    </ScrollView>
  );
}

function StreakPanel({ group: { id, streakHidden } }: { group: ConversationMeta }) {
  const hasStreaks = useStreaksEnabled();
  // The whole panel is left out, not just its row, so no empty frame remains when streaks are
  // switched off.
  if (!hasStreaks) return null;
  return (
    <Panel>
      <StreakVisibilityRow
        hidden={streakHidden ?? false}
        onChange={(hidden) => void setChatStreakHidden(id, hidden)}
      />
    </Panel>
  );
}
