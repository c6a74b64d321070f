import { sendGroupCallStart } from "../../engine/chatEngine";
import { bestEffort } from "../../foundation/async/bestEffort";
import { alertFailure, alertingFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import type { GroupCallJoinResult, GroupCallRing, RunningGroupCall } from "../../wire/phone";
import { groupCallApi } from "../api/groupCallApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import { ensureCallPermissions } from "../oneToOne/callPermissions";
import { beginOngoingCall, releaseOngoingCallIfIdle } from "../oneToOne/ongoingCall";
import { takeBackCall } from "../oneToOne/startOutgoingCall";
import { type IncomingGroupCallRecord, type Joining, useCallStore } from "../state/callStore";
import { useGroupCallStore } from "./groupCallStore";
import {
  cancelInviteNotification,
  dismissGroupCallInvite,
  isGroupCallStillRinging,
  rejectGroupCallInvite,
} from "./invites";

/** False once the user has taken it back or turned to another call, which may even be over by now. */
const isWanted = ({ conversationId }: Joining) =>
  useCallStore.getState().joining?.conversationId === conversationId;

/** Answers false when the group's call is wanted no more, or another rings: that one stays. */
function enter(result: GroupCallJoinResult, joining: Joining, rang = false): boolean {
  const { call, roomId, jitsiJwt, jitsiServerUrl, isModerator } = result;
  dismissGroupCallInvite({ callId: call.id }, "вошли в звонок");
  const { activeCall, incomingCall, enterGroupCall } = useCallStore.getState();
  if (activeCall?.id === call.id) return true;
  if (activeCall || incomingCall || !isWanted(joining)) {
    void leaveOnServer(call);
    return false;
  }
  useGroupCallStore.getState().applyState(call);
  enterGroupCall({
    type: "groupCall",
    id: call.id,
    conversationId: call.conversationId,
    title: joining.name,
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
  console.info(`[groupCall] ${id}: звонок больше не нужен или уже идёт другой — выхожу`);
  try {
    await groupCallApi.leave(id);
  } catch (error) {
    warnRequestFailed(`[groupCall] выход из ${id} не дошёл до сервера:`, error);
  }
  void useGroupCallStore.getState().refresh(conversationId);
}

/** Answers false when the user is not in and may want to try again. They have been told why. */
async function attempt(joining: Joining, failureText: string, getIn: () => Promise<void>): Promise<boolean> {
  takeBackCall();
  useCallStore.setState({ joining });
  const stopWatching = useCallStore.subscribe((calls) => {
    const hasTurned = calls.activeCall || calls.incomingCall?.isBeingAnswered || calls.dialling;
    if (calls.joining && hasTurned) useCallStore.setState({ joining: null });
  });
  try {
    if (!(await ensureCallPermissions(false))) return false;
    if (!isWanted(joining)) return true;
    beginOngoingCall(joining.name, false);
    await getIn();
    return true;
  } catch (error) {
    if (!isWanted(joining)) return true;
    alertFailure(error, failureText);
    return false;
  } finally {
    stopWatching();
    if (useCallStore.getState().joining === joining) useCallStore.setState({ joining: null });
    releaseOngoingCallIfIdle();
  }
}

/** When another member has started a call first, the user simply joins that one: no message, no ringback. */
export async function startGroupCall(
  conversationId: string,
  name: string,
  ring: GroupCallRing,
): Promise<void> {
  const joining = { conversationId, name };
  await attempt(joining, t("groupCall.startFailed"), async () => {
    const result = await groupCallApi.create(conversationId, ring);
    const isCreated = result.type === "phone.groupCallCreated";
    const isIn = enter(result, joining, isCreated && ring.type !== "ringNone");
    if (!isCreated || !isIn) return;
    bestEffort(
      sendGroupCallStart(conversationId, result.call.id),
      "[groupCall] старт-конверт не отправился:",
    );
  });
}

export function joinGroupCall(callId: string, joining: Joining): Promise<boolean> {
  return attempt(joining, t("groupCall.joinFailed"), async () => {
    enter(await groupCallApi.join(callId), joining);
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
  name: string,
  leaveCurrent: () => Promise<void>,
): Promise<boolean> {
  const { setIncomingGroupCall } = useCallStore.getState();
  cancelInviteNotification(record.callId);
  setIncomingGroupCall(null);
  const joining = { conversationId: record.conversationId, name };
  // On a slow line the running call takes seconds to leave.
  useCallStore.setState({ joining });
  await leaveCurrent();
  const isSettled = !isWanted(joining) || (await joinGroupCall(record.callId, joining));
  if (!isSettled && isGroupCallStillRinging(record)) setIncomingGroupCall(record);
  return isSettled;
}
