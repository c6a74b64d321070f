/*
 * Shows the invite to a group call and carries out what is decided about it. The invite comes from
 * the call store through useLastRing, and useRingDecision sees that a button, the notification or
 * the end of its time settles it. Its result goes into the layout as it is. A join that yields
 * false leaves the screen open for another try.
 */
import { useEffect, useEffectEvent } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { useAuthorName } from "../../chats/contacts/useAuthorName";
import { t } from "../../foundation/i18n/translate";
import { Avatar } from "../../uikit/UiKit";
import { joinGroupCall } from "../group/groupCallActions";
import { cancelInviteNotification, dismissGroupCallInvite, rejectGroupCallInvite } from "../group/invites";
import { type IncomingGroupCallRecord, useCallStore } from "../state/callStore";
import { CALLER_AVATAR_SIZE, IncomingCallLayout } from "./IncomingCallLayout";
import { useLastRing } from "./useLastRing";
import { useRingDecision } from "./useRingDecision";

/** The navigator opens and closes this screen by the call store, so the screen only changes the store. */
export function IncomingGroupCallScreen() {
  const invite = useLastRing(useCallStore((state) => state.incomingGroupCall));
  return invite && <RingingInvite key={invite.callId} invite={invite} />;
}

function RingingInvite({ invite }: { invite: IncomingGroupCallRecord }) {
  const { callId, conversationId, autoJoin } = invite;
  const group = useChatStore((state) => state.conversations[conversationId]);
  // Uses || and not ??, so an empty title also falls through to the group's title and then to a
  // general name.
  const name = invite.title || group?.title || t("groupCall.untitled");
  const nameOf = useAuthorName(conversationId, name);
  const ring = useRingDecision({
    expiresAt: invite.expiresAt,
    // The notification goes before the join starts, so it does not stay up beside a call that is
    // being joined.
    accept() {
      cancelInviteNotification(callId);
      return joinGroupCall(callId, { conversationId, name });
    },
    decline: () => void rejectGroupCallInvite(invite, "отклонили с экрана"),
    giveUp: () => dismissGroupCallInvite(invite, "дозвенел (таймаут входящего группового)"),
  });

  // The mark is cleared in the store before the join, so a screen that opens anew does not join
  // again by itself. After a failed join, another press on the notification can set it to true
  // once more and start the effect again.
  const joinAsPressed = useEffectEvent(() => {
    useCallStore.getState().setIncomingGroupCall({ ...invite, autoJoin: false });
    ring.onAccept();
  });
  useEffect(() => {
    if (autoJoin) joinAsPressed();
  }, [autoJoin]);

  return (
    <IncomingCallLayout
      {...ring}
      eyebrow={t("groupCall.incomingEyebrow")}
      avatar={
        <Avatar name={name} userId={conversationId} avatarId={group?.avatarId} size={CALLER_AVATAR_SIZE} />
      }
      title={name}
      subtitle={t("groupCall.incomingSubtitle", { name: nameOf(invite.inviterId) })}
      acceptLabel={t("groupCall.join")}
    />
  );
}
