// An invite comes twice, as a push and as an update, in either order. Both roads end in `presentGroupCallIncoming`.

import { useChatStore } from "../../chatdata/chatData";
import { isMuted } from "../../chats/actions/mute";
import { type PushPayload, positiveNumber } from "../../notifications/push/payload";
import { now as currentTime } from "../../platform/clock";
import { Notifications } from "../../platform/notifications";
import type { UpdateOf } from "../../wire/updates";
import { groupCallApi } from "../api/groupCallApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import { setCallScreenMode } from "../oneToOne/callScreenMode";
import { type IncomingGroupCallRecord, useCallStore } from "../state/callStore";
import { startCallWork } from "../state/callWork";
import { isStillRinging } from "../state/ringTime";
import { inviteNotification } from "./inviteNotification";
import { incomingPresentation } from "./rules";

export type GroupCallInvite = IncomingGroupCallRecord & { silent: boolean };

/** The update log must not bring these calls back. A push may: it is a new ring. */
const handled = new Set<string>();

export function markGroupCallHandled(callId: string): void {
  handled.add(callId);
}

export function parseGroupCallIncoming(payload: PushPayload): GroupCallInvite | null {
  const { type, callId, conversationId, inviterId = "", title = "" } = payload;
  if (type !== "group_call_incoming" || !callId || !conversationId) return null;
  const expiresAt = positiveNumber(payload.expiresAt);
  return { callId, conversationId, inviterId, title, expiresAt, silent: payload.silent === "1" };
}

export function isGroupCallStillRinging(
  { expiresAt }: IncomingGroupCallRecord,
  now = currentTime(),
): boolean {
  return isStillRinging(expiresAt, now);
}

export async function presentGroupCallIncoming(
  { silent, ...invite }: GroupCallInvite,
  showNotification: boolean,
): Promise<void> {
  const label = `[call] групповой входящий ${invite.callId}`;
  const { activeCall, setIncomingGroupCall } = useCallStore.getState();
  if (!isGroupCallStillRinging(invite)) return console.log(`${label} уже протух — игнорирую`);
  if (activeCall?.id === invite.callId) return console.log(`${label}: я уже в этом звонке — игнорирую`);

  const presentation = incomingPresentation({ silent, inOtherCall: activeCall !== null });
  console.log(`${label}: ${presentation}`);
  if (presentation === "fullScreen") void setCallScreenMode(true);
  if (presentation !== "quiet") setIncomingGroupCall(invite);
  if (presentation !== "inCallBanner" && showNotification) {
    await Notifications.display(inviteNotification(invite, silent));
  }
}

/** The log may be old, so the server is asked whether the invite still means anything. Never fails. */
export async function applyGroupCallInvite(
  update: Omit<UpdateOf<"updateGroupCallInvite">, "type">,
): Promise<void> {
  const { callId, conversationId, inviterId } = update;
  const label = `[call] приглашение ${callId}`;
  if (handled.has(callId)) return console.log(`${label} уже обработано — пропускаю повтор`);
  const expiresAt = Math.floor(Date.parse(update.expiresAt) / 1000);
  if (!Number.isFinite(expiresAt)) return console.log(`${label}: нечитаемый expiresAt — считаю протухшим`);

  try {
    const call = await groupCallApi.getById(callId);
    if (call.type !== "groupCall") return console.log(`${label}: звонок уже не идёт`);
    if (call.selfInCall) return console.log(`${label}: я уже в звонке`);
  } catch (error) {
    return warnRequestFailed(`[call] не удалось проверить приглашение ${callId}:`, error);
  }
  if (handled.has(callId)) return;

  const silent = isMuted(useChatStore.getState().conversations[conversationId]?.muteUntil);
  await presentGroupCallIncoming({ callId, conversationId, inviterId, title: "", expiresAt, silent }, false);
}

export function cancelInviteNotification(callId: string): void {
  startCallWork(Notifications.cancel(callId), "cancelNotification failed:");
}

/** `reason` is for the log. */
export function dismissGroupCallInvite(callId: string, reason: string): void {
  console.log(`[call] снимаю групповой входящий ${callId}: ${reason}`);
  markGroupCallHandled(callId);
  cancelInviteNotification(callId);
  const { incomingGroupCall, setIncomingGroupCall } = useCallStore.getState();
  if (incomingGroupCall?.callId === callId) setIncomingGroupCall(null);
}

/** Dismisses the invite here, and tells the server that it was declined. Never fails. */
export async function rejectGroupCallInvite(callId: string, reason: string): Promise<void> {
  dismissGroupCallInvite(callId, reason);
  try {
    await groupCallApi.discardInvite(callId);
  } catch (error) {
    warnRequestFailed(`[call] не удалось отклонить групповой ${callId}:`, error);
  }
}
