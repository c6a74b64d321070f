/*
 * Shows the ringing notification for an incoming call. The ring time is worked out first, so a
 * call that has already rung out ends in a warning and shows nothing. Otherwise the avatar is
 * fetched and the content goes through `ringingNotification`, which makes it loop and expire. The
 * data holds the call record, with the expiry and the video flag turned into strings, so that a
 * press can rebuild the call from it.
 */
import type { IncomingCallRecord } from "../calls/state/callStore";
import { t } from "../foundation/i18n/translate";
import { now } from "../platform/clock";
import { Notifications } from "../platform/notifications";
import { useAppConfigStore } from "../session/config/appConfigStore";
import { type NotificationContent, opensApp, ringingNotification } from "./notification";
import { notificationAvatarUrl } from "./notificationAvatar";

export const IOS_CALL_CATEGORY = "incoming_call";

const defaultRingMs = () => useAppConfigStore.getState().config.callRingTimeoutSec * 1000;

/** Rejects when the notification cannot be shown. */
export async function displayIncomingCallNotification(record: IncomingCallRecord): Promise<void> {
  const { callId, callerId, callerName, callerAvatarId, expiresAt, video } = record;
  // `expiresAt` is in Unix seconds and the clock in milliseconds: an expiry 30 s ahead gives 30
  // 000 ms. An absent or zero expiry falls back to the configured timeout, counted from now.
  const ringMs = expiresAt ? expiresAt * 1000 - now() : defaultRingMs();
  if (ringMs <= 0) {
    console.warn(
      `[call] пуш о звонке ${callId} пришёл, когда тот уже дозвенел (${ringMs} мс) — уведомление не показываю`,
    );
    return;
  }

  console.log(`[call] показываю уведомление о звонке ${callId}, звенеть ${ringMs} мс`);
  const content: NotificationContent = {
    id: callId,
    title: t(video ? "notif.incomingVideoCallTitle" : "notif.incomingCallTitle"),
    body: t("notif.incomingCallBody", { name: callerName }),
    data: {
      type: "incoming_call",
      callId,
      callerName,
      callerId,
      expiresAt: expiresAt?.toString(),
      callerAvatarId,
      video: video ? "1" : "0",
    },
    avatar: await notificationAvatarUrl(callerId, callerAvatarId),
    android: {
      actions: [
        { title: t("call.accept"), pressAction: opensApp("accept") },
        { title: t("call.decline"), pressAction: { id: "reject" } },
      ],
    },
    ios: { categoryId: IOS_CALL_CATEGORY, sound: "default", interruptionLevel: "timeSensitive" },
  };
  await Notifications.display(ringingNotification(content, ringMs));
}
