// This folder holds the notifications that the app shows, and what a press on one of them means.

import { type LocalNotification, Notifications, type PressAction } from "../platform/notifications";
import {
  GENERAL_CHANNEL_ID,
  INCOMING_CALLS_CHANNEL_ID,
  NOTIFICATION_ACCENT_COLOR,
  NOTIFICATION_LAUNCH_ACTIVITY,
  NOTIFICATION_SMALL_ICON,
} from "./channels";

/** A notification keeps this, and hands it back when it is pressed. Times are Unix seconds. */
export type NotificationData =
  | {
      type: "incoming_call";
      callId: string;
      callerName: string;
      callerId: string;
      expiresAt?: string;
      callerAvatarId?: string;
      video: "1" | "0";
    }
  | {
      type: "group_call_incoming";
      callId: string;
      conversationId: string;
      title: string;
      inviterId: string;
      expiresAt: string;
      silent: "1" | "0";
    }
  | { type: "missed_call"; callId: string }
  | { type: "chat_message"; conversationId: string; chatTitle?: string; messageId?: string }
  | { type: "streak_reminder"; conversationId: string; chatTitle?: string }
  | { type: "peer_compromised"; userId: string }
  | { type: "primary_switch"; switchId: string }
  | { type: "contact_invite" | "contact_accepted"; contactId?: string; peerId?: string; peerName?: string }
  | { type: "service_message" | "push_test" };

export interface NotificationContent {
  /** A notification replaces the one that has its id. */
  id: string | undefined;
  title: string;
  body: string;
  data: NotificationData;
  /** The large icon, drawn as a circle. */
  avatar?: string | null;
  android?: Partial<LocalNotification["android"]>;
  ios?: LocalNotification["ios"];
}

export function opensApp(id: string): PressAction {
  return { id, launchActivity: NOTIFICATION_LAUNCH_ACTIVITY };
}

/** Gives the content the common look: it pops up with a sound, and a press removes it and opens the app. */
export function generalNotification(content: NotificationContent): LocalNotification {
  const { id, title, body, data, avatar, android, ios = { sound: "default" } } = content;
  return {
    id,
    title,
    body,
    data: Object.fromEntries(Object.entries(data).filter(([, value]) => value !== undefined)),
    android: {
      channelId: GENERAL_CHANNEL_ID,
      smallIcon: NOTIFICATION_SMALL_ICON,
      color: NOTIFICATION_ACCENT_COLOR,
      importance: "high",
      pressAction: opensApp("default"),
      autoCancel: true,
      ...(avatar && { largeIcon: avatar, circularLargeIcon: true }),
      ...android,
    },
    ios,
  };
}

/** Never rejects: a failure is logged under the warning. */
export async function showGeneralNotification(warning: string, content: NotificationContent): Promise<void> {
  try {
    await Notifications.display(generalNotification(content));
  } catch (error) {
    console.warn(warning, error);
  }
}

/** It rings, and stays after a press, until it is cancelled or `ringMs` have passed. */
export function ringingNotification(content: NotificationContent, ringMs: number): LocalNotification {
  return generalNotification({
    ...content,
    android: {
      channelId: INCOMING_CALLS_CHANNEL_ID,
      category: "call",
      fullScreenAction: opensApp("default"),
      loopSound: true,
      autoCancel: false,
      timeoutAfter: ringMs,
      ...content.android,
    },
  });
}
