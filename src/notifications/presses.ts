// A press never navigates. It leaves a target or a call in a store, and the navigator acts once the main screens show.

import { phoneApi } from "../calls/api/phoneApi";
import { warnRequestFailed } from "../calls/api/warnRequestFailed";
import {
  cancelInviteNotification,
  dismissGroupCallInvite,
  type GroupCallInvite,
  isGroupCallStillRinging,
  parseGroupCallIncoming,
  rejectGroupCallInvite,
} from "../calls/group/invites";
import { setCallScreenMode } from "../calls/oneToOne/callScreenMode";
import { dismissCall, dismissCallNotification } from "../calls/oneToOne/endCall";
import { isCallSettled, reviveRingingCall, useCallHistoryStore } from "../calls/state/callHistoryStore";
import {
  type IncomingCallRecord,
  type IncomingGroupCallRecord,
  useCallStore,
} from "../calls/state/callStore";
import { type NotificationEvent, Notifications } from "../platform/notifications";
import { Messaging } from "../platform/push";
import { type PendingNavTarget, usePendingNavStore } from "../routes/pendingNavigation";
import { isCallStillRinging, parseIncomingCall } from "./push/incomingCall";
import type { PushPayload } from "./push/payload";

const goTo = (target: PendingNavTarget) => usePendingNavStore.getState().setTarget(target);

/**
 * Undefined for the types that need more than a place to go, such as a ringing call, and for a
 * chat notification without a conversation id.
 */
function targetOf({ type, conversationId, chatTitle }: PushPayload): PendingNavTarget | undefined {
  if (type === "missed_call") return { kind: "calls" };
  if (type === "service_message") return { kind: "serviceChat" };
  const isAboutChat = type === "chat_message" || type === "streak_reminder";
  return isAboutChat && conversationId
    ? { kind: "chat", conversationId, title: chatTitle || undefined }
    : undefined;
}

/** For the notifications that only lead somewhere. False for all others. */
export function routeNotificationPress(data: PushPayload | undefined): boolean {
  const target = data && targetOf(data);
  if (target) goTo(target);
  return target !== undefined;
}

export async function handleNotifeeEvent({ type, detail }: NotificationEvent): Promise<void> {
  if (type === "press" || type === "actionPress")
    await handlePress(detail.notification?.data, detail.pressAction?.id);
}

/** Handles the press that started the app. */
export async function applyInitialNotification(): Promise<void> {
  // The app may have been started by a push that the system showed or by a notification that it
  // had shown itself. The push's data wins if both answer, while the pressed button is known only
  // for the local one.
  const [push, local] = await Promise.all([Messaging.getInitialNotification(), Notifications.getInitial()]);
  await handlePress(push?.data ?? local?.notification.data, local?.pressAction?.id);
}

/**
 * Tries a plain target first, then a group invite, then a call, and drops data that fits none of
 * them. The default action matches no button, so it is handled like a press on the body.
 */
async function handlePress(data: PushPayload | undefined, action = "без action"): Promise<void> {
  if (!data || routeNotificationPress(data)) return;
  const invite = parseGroupCallIncoming(data);
  if (invite) return pressInvite(invite, action);
  const call = parseIncomingCall(data);
  if (call) await pressCall(call, action);
}

/**
 * A press on the body leads to the chat only for a silent invite. `silent` is taken off here, and
 * the rest is the record that the call store takes.
 */
async function pressInvite({ silent, ...invite }: GroupCallInvite, action: string): Promise<void> {
  console.log(`[call] нажатие по групповому уведомлению: ${action}`);
  if (action === "groupReject") await rejectGroupCallInvite(invite.callId, "отклонили с уведомления");
  else if (action === "groupJoin") joinFromNotification(invite);
  else if (silent)
    goTo({ kind: "chat", conversationId: invite.conversationId, title: invite.title || undefined });
}

function joinFromNotification(invite: IncomingGroupCallRecord): void {
  const { activeCall, setIncomingGroupCall } = useCallStore.getState();
  cancelInviteNotification(invite.callId);
  // Checked before the store is touched, so that an invite that has run out neither puts up a
  // banner nor joins.
  if (!isGroupCallStillRinging(invite)) {
    console.log(`[call] «Присоединиться» по протухшему групповому ${invite.callId} — игнорирую`);
    dismissGroupCallInvite(invite.callId, "нажали «Присоединиться» после таймаута");
  } else if (activeCall) {
    // The banner lets the user decide whether to leave the running call.
    setIncomingGroupCall(invite);
  } else {
    // Not awaited, so joining does not wait for the screen mode.
    void setCallScreenMode(true);
    setIncomingGroupCall({ ...invite, autoJoin: true });
  }
}

/**
 * The checks go from the ring time to the call history, and only then does the action count. Even
 * a decline of a call that is over just leads to the call list.
 */
async function pressCall(call: IncomingCallRecord, action: string): Promise<void> {
  const { callId } = call;
  console.log(`[call] нажатие по уведомлению: ${action}`);
  if (!isCallStillRinging(call)) return showHistoryInstead(callId, "звонок уже дозвенел");
  // Awaited before `isCallSettled` is asked, so that the check sees the history as this leaves it.
  await reviveRingingCall(callId);
  if (isCallSettled(callId)) return showHistoryInstead(callId, "нажатие по уже завершённому звонку");
  if (action === "reject") return declineFromNotification(callId);

  // Accepting and a press on the body both hand the call to the store, but only accepting sets
  // `autoAccept`. The store has the call before the notification is dismissed, so the call is not
  // lost from sight in between.
  useCallStore.getState().setIncomingCall(action === "accept" ? { ...call, autoAccept: true } : call);
  await dismissCallNotification(callId, "нажали «Принять» / тап по уведомлению");
}

function showHistoryInstead(callId: string, logReason: string): Promise<void> {
  goTo({ kind: "calls" });
  return dismissCallNotification(callId, logReason);
}

/** The call is settled here before the server hears of it, so that its closing push cannot make it a missed one. */
async function declineFromNotification(callId: string): Promise<void> {
  useCallHistoryStore.getState().markFinal(callId, "rejected");
  dismissCall(callId, "нажали «Отклонить»");
  try {
    // When this request fails, the call stays rejected on this device, since both steps above are
    // already done. The failure is only logged.
    await phoneApi.discardCall(callId);
    console.log(`[call] отклонил звонок ${callId} с уведомления`);
  } catch (error) {
    warnRequestFailed(`[call] не удалось отклонить звонок ${callId} с уведомления:`, error);
  }
}
