// An invite comes twice, as a push and as an update, in either order. Both roads end in `presentGroupCallIncoming`.

import { useChatStore } from "../../chatdata/chatData";
import { isMuted } from "../../chats/actions/mute";
import { quietly } from "../../foundation/async/quietly";
import { isRefusal } from "../../foundation/errors/errorBody";
import { isRecord } from "../../foundation/json";
import { type PushPayload, positiveNumber } from "../../notifications/push/payload";
import { Notifications } from "../../platform/notifications";
import { accountItem, keepForAccount } from "../../session/account/keepForAccount";
import { myUserId } from "../../session/account/myUserId";
import { serverClock } from "../../session/serverClock";
import type { UpdateOf } from "../../wire/updates";
import { groupCallApi } from "../api/groupCallApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import { type IncomingGroupCallRecord, useCallStore } from "../state/callStore";
import { startCallWork } from "../state/callWork";
import { isStillRinging } from "../state/ringTime";
import { inviteNotification } from "./inviteNotification";
import { incomingPresentation } from "./rules";

export type GroupCallInvite = IncomingGroupCallRecord & { silent: boolean };

/** One ring of a call, which may ring the same user again later. Its end tells it from the others. */
type Ring = Pick<IncomingGroupCallRecord, "callId" | "expiresAt">;

/** By call id, the end of the last ring that the log has told of, and of the last that is over here. */
const lastInLog = new Map<string, number>();
const lastOver = new Map<string, number>();

/** Only the app writes it, so a record with an id is trusted for the rest. */
const isInvite = (stored: unknown): stored is GroupCallInvite =>
  isRecord(stored) && typeof stored.callId === "string";

/** The log tells of a ring once. Whatever rings here is kept until it is over, so that it rings on after a restart. */
const keptInvite = keepForAccount<GroupCallInvite | null>(accountItem("groupCallInvite"), (stored) =>
  isInvite(stored) ? stored : null,
);

const isOver = ({ callId, expiresAt = 0 }: Ring) => expiresAt <= (lastOver.get(callId) ?? 0);

function noteOver({ callId, expiresAt = 0 }: Ring): void {
  lastOver.set(callId, Math.max(expiresAt, lastOver.get(callId) ?? 0));
}

export function parseGroupCallIncoming(payload: PushPayload): GroupCallInvite | null {
  const { type, callId, conversationId, inviterId = "", title = "" } = payload;
  if (type !== "group_call_incoming" || !callId || !conversationId) return null;
  const expiresAt = positiveNumber(payload.expiresAt);
  return { callId, conversationId, inviterId, title, expiresAt, silent: payload.silent === "1" };
}

export function isGroupCallStillRinging(
  { expiresAt }: IncomingGroupCallRecord,
  now = serverClock.now(),
): boolean {
  return isStillRinging(expiresAt, now);
}

export async function presentGroupCallIncoming(
  { silent, ...pushed }: GroupCallInvite,
  showNotification: boolean,
): Promise<void> {
  const label = `[call] групповой входящий ${pushed.callId}`;
  const invite = isGroupCallStillRinging(pushed) ? pushed : await withoutWrongEnd(pushed);
  if (!invite) return console.log(`${label} уже протух — игнорирую`);
  const { activeCall, setIncomingGroupCall } = useCallStore.getState();
  if (activeCall?.id === invite.callId) return console.log(`${label}: я уже в этом звонке — игнорирую`);

  const presentation = incomingPresentation({ silent, inOtherCall: activeCall !== null });
  console.log(`${label}: ${presentation}`);
  if (presentation !== "quiet") {
    setIncomingGroupCall(invite);
    startCallWork(quietly(keptInvite().change(() => ({ ...invite, silent }))));
  }
  if (presentation !== "inCallBanner" && showNotification) {
    await Notifications.display(inviteNotification(invite, silent));
  }
}

/** Only this device's clock says that the ring is over. If the server still rings the user, that clock is wrong. */
async function withoutWrongEnd(
  invite: IncomingGroupCallRecord,
): Promise<IncomingGroupCallRecord | undefined> {
  try {
    return (await isUserRung(invite.callId)) ? { ...invite, expiresAt: undefined } : undefined;
  } catch (error) {
    warnRequestFailed(`[call] не удалось проверить приглашение ${invite.callId}:`, error);
  }
}

/** Fails when the server cannot say. */
async function isUserRung(callId: string): Promise<boolean> {
  const call = await groupCallApi.getById(callId);
  const invited = call.type === "groupCall" ? call.invited : [];
  return invited.some(({ userId, inviteState }) => userId === myUserId() && inviteState === "ringing");
}

/** For the start of the app: its last run may have ended under a ring. Fails while the server cannot say. */
export async function resumeGroupCallInvite(): Promise<void> {
  const invite = await keptInvite().read();
  if (!invite) return;
  const isRung = await isUserRung(invite.callId).catch((error) => {
    if (isRefusal(error)) return false;
    throw error;
  });
  // Meanwhile it may have ended, or come again by the log.
  if (keptInvite().known !== invite) return;
  if (isRung) await presentGroupCallIncoming(invite, false);
  else dismissGroupCallInvite(invite, "закончился, пока приложение было закрыто");
}

/** The log may be old, so the server is asked whether the invite still means anything. Never fails. */
export async function applyGroupCallInvite(
  update: Omit<UpdateOf<"updateGroupCallInvite">, "type">,
): Promise<void> {
  const { callId, conversationId, inviterId } = update;
  const label = `[call] приглашение ${callId}`;
  const expiresAt = Math.floor(Date.parse(update.expiresAt) / 1000);
  if (!Number.isFinite(expiresAt)) return console.log(`${label}: нечитаемый expiresAt — считаю протухшим`);
  lastInLog.set(callId, expiresAt);
  if (isOver({ callId, expiresAt })) return console.log(`${label} уже обработано — пропускаю повтор`);

  try {
    const call = await groupCallApi.getById(callId);
    if (call.type !== "groupCall") return console.log(`${label}: звонок уже не идёт`);
    if (call.selfInCall) return console.log(`${label}: я уже в звонке`);
  } catch (error) {
    return warnRequestFailed(`[call] не удалось проверить приглашение ${callId}:`, error);
  }
  if (isOver({ callId, expiresAt })) return;

  const silent = isMuted(useChatStore.getState().conversations[conversationId]?.muteUntil);
  await presentGroupCallIncoming({ callId, conversationId, inviterId, title: "", expiresAt, silent }, false);
}

export function cancelInviteNotification(callId: string): void {
  startCallWork(Notifications.cancel(callId), "cancelNotification failed:");
}

/** Without its end, the ring that is meant is the present one. `reason` is for the log. */
export function dismissGroupCallInvite({ callId, expiresAt }: Ring, reason: string): void {
  console.log(`[call] снимаю групповой входящий ${callId}: ${reason}`);
  const { incomingGroupCall, setIncomingGroupCall } = useCallStore.getState();
  const shown = incomingGroupCall?.callId === callId ? incomingGroupCall : undefined;
  noteOver({ callId, expiresAt: expiresAt ?? shown?.expiresAt ?? lastInLog.get(callId) });
  cancelInviteNotification(callId);
  startCallWork(quietly(keptInvite().change((kept) => (kept?.callId === callId ? null : kept))));
  if (shown) setIncomingGroupCall(null);
}

/** The log tells of the end of its last ring, which may be an old one: the call may ring again by now. */
export function endLoggedInvite(callId: string): void {
  const ended = { callId, expiresAt: lastInLog.get(callId) };
  const { incomingGroupCall } = useCallStore.getState();
  const ringsAgain =
    ended.expiresAt !== undefined &&
    incomingGroupCall?.callId === callId &&
    (incomingGroupCall.expiresAt ?? 0) > ended.expiresAt;
  if (ringsAgain) noteOver(ended);
  else dismissGroupCallInvite(ended, "апдейт updateGroupCallInviteDiscarded");
}

/** Dismisses the invite here, and tells the server that it was declined. Never fails. */
export async function rejectGroupCallInvite(ring: Ring, reason: string): Promise<void> {
  const { callId } = ring;
  dismissGroupCallInvite(ring, reason);
  try {
    await groupCallApi.discardInvite(callId);
  } catch (error) {
    warnRequestFailed(`[call] не удалось отклонить групповой ${callId}:`, error);
  }
}
