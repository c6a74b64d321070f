/*
 * Shows one notification while the position is shared and reports a press on its stop button.
 * Showing and hiding go through one queue, and since the id is fixed, both concern the same
 * notification.
 */
import { Notifications } from "../../notifications";
import { createSerialQueue } from "../../serialQueue";
import { notificationEvents } from "../notifications/events";
import { type LocalNotification, SILENT_CHANNEL_ID } from "../notifications/records";
import { isNode } from "../runtime";
import type { SharingNotice } from "./records";

const NOTIFICATION_ID = "live-location";

/**
 * Shared by all openings, so a hide asked for after a show cannot overtake it and leave the
 * notification standing.
 */
const inTurn = createSerialQueue();

function notificationOf({ title, stopLabel, channelName }: SharingNotice): LocalNotification {
  return {
    id: NOTIFICATION_ID,
    title,
    body: channelName,
    data: { type: "live_sharing" },
    android: {
      channelId: SILENT_CHANNEL_ID,
      smallIcon: "",
      color: "",
      importance: "default",
      pressAction: { id: "default", launchActivity: "main" },
      actions: [{ title: stopLabel, pressAction: { id: "stopAll" } }],
      autoCancel: false,
      onlyAlertOnce: true,
    },
  };
}

/**
 * Callers do not wait for the result, so a failure is logged here and goes no further.
 */
function redraw(change: () => Promise<unknown>): void {
  inTurn(change).catch((error) => console.warn("[live] the sharing notification is not up to date:", error));
}

const show = (notice: SharingNotice) => redraw(() => Notifications.display(notificationOf(notice)));
const hide = () => redraw(() => Notifications.cancel(NOTIFICATION_ID));

export function openSharingNotification(onStop: () => void) {
  const presses = notificationEvents.add(({ type, detail }) => {
    // Which action was pressed is not checked, as this notification has just one.
    if (type === "actionPress" && detail.notification?.id === NOTIFICATION_ID) onStop();
  });
  // The browser keeps a notification when its page closes, and this one would then lie.
  if (!isNode) window.addEventListener("pagehide", hide);

  function close(): void {
    presses.remove();
    if (!isNode) window.removeEventListener("pagehide", hide);
    hide();
  }

  return { show, close };
}
