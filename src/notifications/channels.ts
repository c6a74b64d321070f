/** For calls that ring: their notifications may take the whole screen, and their sound loops. */
export const INCOMING_CALLS_CHANNEL_ID = "incoming_calls_v2";
export const GENERAL_CHANNEL_ID = "general";

export const NOTIFICATION_SMALL_ICON = "ic_launcher_monochrome";
export const NOTIFICATION_ACCENT_COLOR = "#4A8AD4";
export const NOTIFICATION_LAUNCH_ACTIVITY = "com.dozezer.MainActivity";
