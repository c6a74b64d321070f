import { Notifications } from "../platform/notifications";

/** A contact request that is no longer open needs no notification, whatever became of it. */
export async function withdrawContactRequests(userIds: readonly string[]): Promise<void> {
  const shown = await Notifications.getDisplayed();
  await Promise.all(
    shown.map(async ({ id, data }) => {
      if (id && data.type === "contact_invite" && userIds.includes(data.peerId ?? ""))
        await Notifications.cancel(id);
    }),
  );
}
