// A press never navigates. It leaves a target or a call in a store, and the navigator acts once the main screens show.

import {
  cancelInviteNotification,
  dismissGroupCallInvite,
  type GroupCallInvite,
  isGroupCallStillRinging,
  parseGroupCallIncoming,
  rejectGroupCallInvite,
} from "../calls/group/invites";
import { reportCall } from "../calls/signalling/runner";
import {
  type IncomingCallRecord,
  type IncomingGroupCallRecord,
  useCallStore,
} from "../calls/state/callStore";
import { type NotificationEvent, Notifications } from "../platform/notifications";
import { Messaging } from "../platform/push";
import { type PendingNavTarget, usePendingNavStore } from "../routes/pendingNavigation";
import { parseIncomingCall } from "./push/incomingCall";
import type { PushPayload } from "./push/payload";

const goTo = (target: PendingNavTarget) => usePendingNavStore.getState().setTarget(target);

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
  const [push, local] = await Promise.all([Messaging.getInitialNotification(), Notifications.getInitial()]);
  await handlePress(push?.data ?? local?.notification.data, local?.pressAction?.id);
}

async function handlePress(data: PushPayload | undefined, action = "без action"): Promise<void> {
  if (!data || routeNotificationPress(data)) return;
  const invite = parseGroupCallIncoming(data);
  if (invite) return pressInvite(invite, action);
  const call = parseIncomingCall(data);
  if (call) pressCall(call, action);
}

async function pressInvite({ silent, ...invite }: GroupCallInvite, action: string): Promise<void> {
  console.log(`[call] нажатие по групповому уведомлению: ${action}`);
  if (action === "groupReject") await rejectGroupCallInvite(invite, "отклонили с уведомления");
  else if (action === "groupJoin") joinFromNotification(invite);
  else if (silent)
    goTo({ kind: "chat", conversationId: invite.conversationId, title: invite.title || undefined });
}

function joinFromNotification(invite: IncomingGroupCallRecord): void {
  const { activeCall, setIncomingGroupCall } = useCallStore.getState();
  cancelInviteNotification(invite.callId);
  if (!isGroupCallStillRinging(invite)) {
    console.log(`[call] «Присоединиться» по протухшему групповому ${invite.callId} — игнорирую`);
    dismissGroupCallInvite(invite, "нажали «Присоединиться» после таймаута");
  } else if (activeCall) {
    // The banner lets the user decide whether to leave the running call.
    setIncomingGroupCall(invite);
  } else {
    setIncomingGroupCall({ ...invite, autoJoin: true });
  }
}

/** The ring moves from the notification to its screen, and a button does what it does there. */
function pressCall(call: IncomingCallRecord, action: string): void {
  const { callId } = call;
  console.log(`[call] нажатие по уведомлению: ${action}`);
  reportCall(action === "reject" ? { type: "declined", callId } : { type: "rang", call, by: "press" });
  if (action === "accept") reportCall({ type: "accepted", callId });
}
