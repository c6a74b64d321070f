export interface PressAction {
  id: string;
  /** With it the press brings the app to the front. */
  launchActivity?: string;
}

export type NotificationStyle =
  | { type: "bigPicture"; picture: string }
  | {
      type: "messaging";
      group: boolean;
      title?: string;
      person: { name: string };
      messages: { text: string; timestamp: number; person: { name: string; id?: string; icon?: string } }[];
    };

export interface LocalNotification {
  id?: string;
  title: string;
  body: string;
  data: Record<string, string>;
  android: {
    channelId: string;
    smallIcon: string;
    color: string;
    importance: "high" | "default";
    pressAction: PressAction;
    category?: "call";
    fullScreenAction?: PressAction;
    actions?: { title: string; pressAction: PressAction }[];
    largeIcon?: string;
    circularLargeIcon?: boolean;
    loopSound?: boolean;
    /** A press removes the notification unless this is false. */
    autoCancel?: boolean;
    /** Replacing the notification makes no sound. */
    onlyAlertOnce?: boolean;
    /** Milliseconds until it is removed. */
    timeoutAfter?: number;
    style?: NotificationStyle;
  };
  ios?: Record<string, unknown>;
}

export type ShownNotification = LocalNotification & { id: string };

export interface NotificationEvent {
  type: "press" | "actionPress" | "dismissed" | "delivered";
  detail: { notification?: LocalNotification; pressAction?: { id: string } };
}

export type NotificationPermission = "authorized" | "provisional" | "denied";

export interface NotificationLaunch {
  notification: LocalNotification;
  pressAction?: { id: string };
}

/** Where the notifications of one profile stand. */
export interface Tray {
  show(notification: ShownNotification): Promise<void>;
  remove(id: string): Promise<void>;
  list(): Promise<ShownNotification[]>;
  /** The press that started the app. */
  launch(): Promise<NotificationLaunch | null>;
  requestPermission(): Promise<NotificationPermission>;
}

/** The notifications of this channel make no sound. */
export const SILENT_CHANNEL_ID = "ongoing_call";

/** Without an `actionId` the press was on the notification itself. */
export function pressActionOf({ android }: LocalNotification, actionId?: string): PressAction {
  const button = android.actions?.find(({ pressAction }) => pressAction.id === actionId);
  return button?.pressAction ?? android.pressAction;
}

export function pressEvent(notification: LocalNotification, actionId?: string): NotificationEvent {
  const { id } = pressActionOf(notification, actionId);
  return { type: actionId ? "actionPress" : "press", detail: { notification, pressAction: { id } } };
}
