/*
 * Gives a ringing call its notification when none is displayed for it yet. The displayed
 * notifications are fetched first and the call store is read after that wait, so a call that ended
 * meanwhile is not taken from an old snapshot. One-to-one calls are reported to the call runner,
 * while group invitations are presented here, silently if their conversation is muted.
 */
import { presentGroupCallIncoming } from "../../calls/group/invites";
import { reportCall } from "../../calls/signalling/runner";
import { useCallStore } from "../../calls/state/callStore";
import { useChatStore } from "../../chatdata/chatData";
import { isMuted } from "../../chats/actions/mute";
import { Notifications } from "../../platform/notifications";

/** On screen a call makes no sound. Once the user has left, only its notification can be heard. */
export async function ringOutOfSight(): Promise<void> {
  const shown = await Notifications.getDisplayed();
  const isShown = (callId: string) => shown.some(({ id }) => id === callId);
  const { incomingCall: call, incomingGroupCall: invite } = useCallStore.getState();
  if (call && !isShown(call.callId)) reportCall({ type: "rang", call, by: "hiddenPush" });
  if (invite && !isShown(invite.callId)) {
    const silent = isMuted(useChatStore.getState().conversations[invite.conversationId]?.muteUntil);
    await presentGroupCallIncoming({ ...invite, silent }, true);
  }
}
