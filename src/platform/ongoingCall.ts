/*
 * Keeps a notification for a running call while the page is out of sight, and passes presses on
 * its buttons to the app. `show` records the call and starts listening, `hide` clears the record
 * and stops. Both leave the drawing to `redraw`, which compares the record with the app's state
 * and displays or cancels. In Node only the record is kept.
 */
import { DeviceEventEmitter } from "react-native-web";
import { currentAppState, onAppState } from "./internal/appState";
import { callRecords, type OngoingCallState } from "./internal/callRecords";
import { defineNativeModule } from "./internal/nativeModules";
import { notificationEvents } from "./internal/notifications/events";
import {
  type LocalNotification,
  type NotificationEvent,
  SILENT_CHANNEL_ID,
} from "./internal/notifications/records";
import { isNode } from "./internal/runtime";
import { texts } from "./internal/texts";
import { Notifications } from "./notifications";
import { createSerialQueue } from "./serialQueue";

export type { OngoingCallState };

/**
 * One fixed id, so that each display replaces the last, and cancelling and recognising presses
 * need no stored id.
 */
const NOTIFICATION_ID = "ongoing-call";

/**
 * Displaying and cancelling are asynchronous. Going through one queue keeps an older display from
 * finishing after a newer cancel.
 */
const inTurn = createSerialQueue();
/**
 * Set exactly while the listeners are attached, so it also tells whether a call is being shown.
 */
let stopListening: (() => void) | undefined;

function notificationOf(call: OngoingCallState): LocalNotification {
  const words = texts();
  const microphone = { title: call.muted ? words.unmute : words.mute, pressAction: { id: "toggleMic" } };
  const hangUp = { title: words.hangUp, pressAction: { id: "hangup" } };
  return {
    id: NOTIFICATION_ID,
    title: call.title,
    body: call.talkStartedAt ? call.channelName : call.statusText,
    data: { type: "ongoing_call" },
    android: {
      channelId: SILENT_CHANNEL_ID,
      smallIcon: "",
      color: "",
      importance: "default",
      pressAction: { id: "default", launchActivity: "main" },
      actions: call.micAvailable ? [microphone, hangUp] : [hangUp],
      largeIcon: call.avatar,
      autoCancel: false,
      onlyAlertOnce: true,
    },
  };
}

/** While the page is in sight, the call's own screen has the buttons. */
function redraw(): void {
  inTurn(async () => {
    // Read when the task's turn comes, not when it was queued, so the latest state wins. If `hide`
    // follows `show` before the queue gets there, both tasks find no call and cancel.
    const call = currentAppState() !== "active" && callRecords.ongoing;
    await (call ? Notifications.display(notificationOf(call)) : Notifications.cancel(NOTIFICATION_ID));
  }).catch((error) => console.warn("[call] the ongoing call is not shown:", error));
}

function forwardPress({ type, detail }: NotificationEvent): void {
  // The listener hears the events of other notifications too, and plain presses on this one; only
  // its buttons are passed on.
  if (type !== "actionPress" || detail.notification?.id !== NOTIFICATION_ID) return;
  DeviceEventEmitter.emit("OngoingCallAction", { action: detail.pressAction?.id });
}

function listen(): () => void {
  const subscriptions = [onAppState(redraw), notificationEvents.add(forwardPress)];
  // The browser keeps a notification when its page closes, and this one would then show a call that is over.
  window.addEventListener("pagehide", hide);
  return () => {
    for (const subscription of subscriptions) subscription.remove();
    window.removeEventListener("pagehide", hide);
  };
}

function show(call: OngoingCallState): void {
  callRecords.ongoing = call;
  if (isNode) return;
  // `show` is called again for each change of the call, and the listeners must not be added twice.
  stopListening ??= listen();
  // In sight there is nothing to draw. The listener on the app's state draws once the page leaves
  // view.
  if (currentAppState() !== "active") redraw();
}

function hide(): void {
  callRecords.ongoing = undefined;
  // Without listeners no notification was drawn, so there is none to cancel. This also makes a
  // second `hide` harmless.
  if (!stopListening) return;
  stopListening();
  stopListening = undefined;
  // The record is already empty, so this cancels the notification, after any drawing still in the
  // queue.
  redraw();
}

/** The notification of a running call. Its buttons arrive as "OngoingCallAction" {action: "hangup" | "toggleMic"}. */
export const OngoingCall = defineNativeModule("OngoingCall", { show, hide });
