/*
 * Carries out the effects that the call state machine asks for, such as requests, notifications,
 * timers and messages. Each effect goes through carryOut, and those with a later outcome send it
 * back as an event through report. The promise matters as much as the work, since a background run
 * lives until it settles. Helpers read the call store again after a wait, because the call may
 * have changed meanwhile.
 */
import { bestEffort } from "../../foundation/async/bestEffort";
import { withDeadline } from "../../foundation/async/withDeadline";
import { alertError } from "../../foundation/errors/alertFailure";
import { unknownVariant } from "../../foundation/errors/unknownVariant";
import { t } from "../../foundation/i18n/translate";
import { isAppInSight } from "../../foundation/inSight";
import { Alert } from "../../foundation/trackedToolkit";
import { displayIncomingCallNotification } from "../../notifications/incomingCallNotification";
import { generalNotification } from "../../notifications/notification";
import { notificationAvatarUrl } from "../../notifications/notificationAvatar";
import { now, setTimer, wait } from "../../platform/clock";
import { Notifications } from "../../platform/notifications";
import { usePendingNavStore } from "../../routes/pendingNavigation";
import { appConfig } from "../../session/config/appConfigStore";
import { toast } from "../../uikit/modals/toast";
import { phoneApi } from "../api/phoneApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import { type IncomingCallRecord, useCallStore } from "../state/callStore";
import { CLOSE_DELAY_MS, GOODBYE_WAIT_MS } from "../state/closing";
import type { CallHistoryEntry } from "../state/historyEntries";
import { missedCallNotificationId } from "../state/missedCallNotifications";
import { isStillRinging, LATE_GRACE_MS } from "../state/ringTime";
import { markVendorPromptShown, shouldPromptVendorSetup } from "../vendor/vendorSetup";
import { answerCall } from "./answerCall";
import type { CallEffect, CallEvent, Report } from "./machine";
import { debtOf, owedHangUps } from "./owedHangUps";
import { placeCall } from "./placeCall";

/** A call that the server has closed should not ring, but a slow server must not hold back the ring for long. */
export const INCOMING_ACK_WAIT_MS = 2000;

/**
 * Settles once all is done for which a background run must stay alive. What waits for the user or for the end of a
 * ring is not among that.
 */
export async function carryOut(effect: CallEffect, report: Report): Promise<void> {
  switch (effect.type) {
    case "place":
      return bestEffort(placeCall(effect.call, report));
    case "answer":
      return bestEffort(answerCall(effect.call, report));
    case "acknowledge":
      return acknowledge(effect, report);
    case "hangUp":
      // Owes the bare call id, while close below owes a debt that also carries the length of the
      // talk.
      return owedHangUps.owe([effect.callId]);
    case "stopRinging":
      return Notifications.cancel(effect.callId);
    case "close":
      return bestEffort(close(effect, report));
    case "wait": {
      // An effect without a time of its own gets the full ring time plus the grace, counted from
      // now. A time already past gives a delay of 0 and not a negative one. The timer is not
      // awaited, so the effect settles at once.
      const { callId, until = now() + appConfig().callRingTimeoutSec * 1000 + LATE_GRACE_MS } = effect;
      setTimer(() => report({ type: "timeUp", callId }), Math.max(0, until - now()));
      return;
    }
    case "announceMissed":
      // An old missed call is not announced while the user has the app in sight. A fresh one is
      // announced either way.
      if (effect.isOld && isAppInSight()) return;
      return announceMissed(effect.entry);
    case "withdrawMissed":
      // Must build the id in the same way as announceMissed, or the notification would stay.
      return Notifications.cancel(missedCallNotificationId(effect.callId));
    case "say":
      return say(effect.text);
    case "openHistory":
      return usePendingNavStore.getState().setTarget({ kind: "calls" });
    case "offerBackgroundSetup":
      return offerBackgroundSetup(effect.callerId);
  }
}

/**
 * Asks the server about a pushed call and shows its ring. The notification waits for the answer
 * for up to 2000 ms: an answer after 500 ms is reported before the ring is shown, while one after
 * 3000 ms finds it already showing.
 */
async function acknowledge(
  { call, showNotification }: CallEffect & { type: "acknowledge" },
  report: Report,
): Promise<void> {
  // The report hangs on the answer itself and not on the deadline, so a late answer still reaches
  // the state machine. No news confirms the ring as it was pushed.
  const answer = askServer(call).then((news) => report(news ?? { type: "rang", call, by: "answer" }));
  await withDeadline(answer, INCOMING_ACK_WAIT_MS, undefined);
  try {
    // A false from showRinging means that the store held no unanswered ring for this call. The
    // code then waits for the answer and tries once more.
    if (!showNotification || (await showRinging(call.callId))) return;
    // A device whose clock is ahead learns only from the answer that the call still rings.
    await answer;
    await showRinging(call.callId);
  } finally {
    // A late answer may still have to stop the ring, so a background run must last until it comes.
    await answer;
  }
}

/** Answers whether the call rang. It may end while its notification is being put together. */
async function showRinging(callId: string): Promise<boolean> {
  // Takes the record from the store and not from the push, so the notification shows what is known
  // by now.
  const call = unansweredRing(callId);
  if (!call) return false;
  await displayIncomingCallNotification(call);
  // Checked again after the wait: a call that was answered or ended meanwhile would otherwise
  // leave its notification ringing. The result is still true, so acknowledge does not ring a
  // second time.
  if (!unansweredRing(callId)) await Notifications.cancel(callId);
  return true;
}

/** What the server knows better than the push. */
async function askServer(ring: IncomingCallRecord): Promise<CallEvent | undefined> {
  // Undefined means no news, and acknowledge then reports the ring unchanged. An error ends the
  // same way, so a failed request does not silence a call.
  const { callId, expiresAt } = ring;
  try {
    const call = await phoneApi.receivedCall(callId);
    switch (call.type) {
      case "phoneCallAccepted":
        return { type: "taken", callId };
      case "phoneCallDiscarded":
        return { type: "ended", callId, reason: call.reason.type };
      case "phoneCallRequested":
        if (isStillRinging(expiresAt)) return undefined;
        // Only this device's clock, which must be wrong, says that the call is over.
        return { type: "rang", call: { ...ring, expiresAt: undefined }, by: "answer" };
      case "phoneCallWaiting":
      case "phoneCall":
        return undefined;
      default:
        return unknownVariant(call satisfies never, "phone.receivedCall", undefined);
    }
  } catch (error) {
    warnRequestFailed(`[call] receivedCall для ${callId} не прошёл (всё равно звоню):`, error);
  }
}

/**
 * Matches the id as well, since another call may have taken the place in the store. A call that is
 * being answered no longer counts as ringing.
 */
function unansweredRing(callId: string): IncomingCallRecord | undefined {
  const { incomingCall } = useCallStore.getState();
  return incomingCall?.callId === callId && !incomingCall.isBeingAnswered ? incomingCall : undefined;
}

/**
 * Waits out the closing delay, tells the server if asked to, and reports "closed" last. The
 * deadline bounds only the waiting, so a slow server cannot keep the closed call on the screen.
 */
async function close(
  { callId, tellServer, talkSec }: CallEffect & { type: "close" },
  report: Report,
): Promise<void> {
  await wait(CLOSE_DELAY_MS);
  if (tellServer) await withDeadline(owedHangUps.owe([debtOf(callId, talkSec)]), GOODBYE_WAIT_MS, undefined);
  report({ type: "closed", callId });
}

/**
 * The avatar is awaited while the notification is being put together, so nothing is displayed
 * before it is settled. A name of spaces counts as none and selects the text without a name.
 */
async function announceMissed({ callId, ...entry }: CallHistoryEntry): Promise<void> {
  const name = entry.peerDisplayName.trim();
  await Notifications.display(
    generalNotification({
      id: missedCallNotificationId(callId),
      title: t("notif.missedCallTitle"),
      body: name ? t("notif.missedCallBody", { name }) : t("notif.missedCallBodyNoName"),
      data: { type: "missed_call", callId },
      avatar: await notificationAvatarUrl(entry.peerUserId, entry.peerAvatarId),
    }),
  );
}

/**
 * An unavailable peer and a failed acceptance bring up an alert, the other two texts only a toast.
 * What is not "lineLost" in the last branch is a call that ended before it was accepted.
 */
function say(text: (CallEffect & { type: "say" })["text"]): void {
  if (text === "peerUnavailable") Alert.alert(t("call.notHappenedTitle"), t("call.peerUnavailable"));
  else if (text === "acceptFailed") alertError(t("call.acceptFailed"));
  else toast(t(text === "lineLost" ? "call.lineLost" : "call.endedBeforeAccept"));
}

/**
 * The prompt is marked as shown before the navigation target is set, so if saving the mark fails,
 * the user is not sent there.
 */
async function offerBackgroundSetup(callerId: string): Promise<void> {
  if (!(await shouldPromptVendorSetup())) return;
  await markVendorPromptShown();
  usePendingNavStore.getState().setTarget({ kind: "missedWake", callerId });
}
