import { type LocalNotification, Notifications } from "../platform/notifications";

type Choice = (data: LocalNotification["data"]) => boolean | Promise<boolean>;

/** Removes the notifications that are shown: all of them, or those that the choice names by their data. */
export async function withdrawNotifications(isMeant: Choice = () => true): Promise<void> {
  const shown = await Notifications.getDisplayed();
  await Promise.all(
    shown.map(async ({ id, data }) => {
      if (id && (await isMeant(data))) await Notifications.cancel(id);
    }),
  );
}
