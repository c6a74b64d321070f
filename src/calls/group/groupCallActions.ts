import { sendGroupCallStart } from "../../engine/chatEngine";
import { bestEffort } from "../../foundation/async/bestEffort";
import { alertFailure, alertingFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import type { GroupCallJoinResult, GroupCallRing, RunningGroupCall } from "../../wire/phone";
import { groupCallApi } from "../api/groupCallApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import { ensureCallPermissions } from "../oneToOne/callPermissions";
import { beginOngoingCall, releaseOngoingCallIfIdle } from "../oneToOne/ongoingCall";
import { takeBackOutgoingCall } from "../oneToOne/startOutgoingCall";
import { type IncomingGroupCallRecord, useCallStore } from "../state/callStore";
import { useGroupCallStore } from "./groupCallStore";
import {
  cancelInviteNotification,
  dismissGroupCallInvite,
  isGroupCallStillRinging,
  rejectGroupCallInvite,
} from "./invites";

/** Whether the user has turned to another call since the group's was asked for. That one may even be over by now. */
type HasTurned = () => boolean;

/** Answers false when the group's call is wanted no more, or another rings: that one stays. */
function enter(result: GroupCallJoinResult, title: string, hasTurned: HasTurned, rang = false): boolean {
  const { call, roomId, jitsiJwt, jitsiServerUrl, isModerator } = result;
  dismissGroupCallInvite({ callId: call.id }, "вошли в звонок");
  const { activeCall, incomingCall, enterGroupCall } = useCallStore.getState();
  if (activeCall?.id === call.id) return true;
  if (activeCall || incomingCall || hasTurned()) {
    void leaveOnServer(call);
    return false;
  }
  useGroupCallStore.getState().applyState(call);
  enterGroupCall({
    type: "groupCall",
    id: call.id,
    conversationId: call.conversationId,
    title,
    roomId,
    jitsiJwt,
    jitsiServerUrl,
    isModerator,
    video: false,
    ...(rang && { rang }),
  });
  return true;
}

async function leaveOnServer({ id, conversationId }: RunningGroupCall): Promise<void> {
  console.info(`[groupCall] ${id}: пользователь уже в другом звонке — выхожу`);
  try {
    await groupCallApi.leave(id);
  } catch (error) {
    warnRequestFailed(`[groupCall] выход из ${id} не дошёл до сервера:`, error);
  }
  void useGroupCallStore.getState().refresh(conversationId);
}

/** Answers whether the server has let the user in. Every failure ends in an alert. */
async function attempt(
  title: string,
  failureText: string,
  getIn: (hasTurned: HasTurned) => Promise<void>,
): Promise<boolean> {
  takeBackOutgoingCall();
  let hasTurned = false;
  const stopWatching = useCallStore.subscribe(({ activeCall, incomingCall, dialling }) => {
    hasTurned ||= Boolean(activeCall || incomingCall?.isBeingAnswered || dialling);
  });
  try {
    if (!(await ensureCallPermissions(false))) return false;
    beginOngoingCall(title, false);
    await getIn(() => hasTurned);
    return true;
  } catch (error) {
    alertFailure(error, failureText);
    return false;
  } finally {
    stopWatching();
    releaseOngoingCallIfIdle();
  }
}

/** When another member has started a call first, the user simply joins that one: no message, no ringback. */
export async function startGroupCall(
  conversationId: string,
  title: string,
  ring: GroupCallRing,
): Promise<void> {
  await attempt(title, t("groupCall.startFailed"), async (hasTurned) => {
    const result = await groupCallApi.create(conversationId, ring);
    const isCreated = result.type === "phone.groupCallCreated";
    const isIn = enter(result, title, hasTurned, isCreated && ring.type !== "ringNone");
    if (!isCreated || !isIn) return;
    bestEffort(
      sendGroupCallStart(conversationId, result.call.id),
      "[groupCall] старт-конверт не отправился:",
    );
  });
}

export function joinGroupCall(callId: string, title: string): Promise<boolean> {
  return attempt(title, t("groupCall.joinFailed"), async (hasTurned) => {
    enter(await groupCallApi.join(callId), title, hasTurned);
  });
}

export function inviteToGroupCall(callId: string, userIds: readonly string[]): Promise<void> {
  return alertingFailure(groupCallApi.invite(callId, userIds), t("groupCall.inviteFailed"));
}

export function declineInvite(invite: IncomingGroupCallRecord): void {
  void rejectGroupCallInvite(invite, "отклонили плашкой во время звонка");
}

/** Leaves the running call for the one that rings. If that fails, the invite comes back, on the whole screen. */
export async function switchToInvite(
  record: IncomingGroupCallRecord,
  title: string,
  leaveCurrent: () => Promise<void>,
): Promise<boolean> {
  const { setIncomingGroupCall } = useCallStore.getState();
  cancelInviteNotification(record.callId);
  setIncomingGroupCall(null);
  await leaveCurrent();
  const hasJoined = await joinGroupCall(record.callId, title);
  if (!hasJoined && isGroupCallStillRinging(record)) setIncomingGroupCall(record);
  return hasJoined;
}
