import { Notifications } from "../platform/notifications";

/** After a sign-out no notification shows the account's messages. */
export async function withdrawNotifications(): Promise<void> {
  const shown = await Notifications.getDisplayed();
  await Promise.all(shown.map(({ id }) => id && Notifications.cancel(id)));
}
