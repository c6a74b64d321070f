/*
 * Checks that a photo stays visible when its message gains a preview path after the queue has
 * already supplied a picture. It stores two small files, renders from the queued one, then
 * rerenders with the preview's path and compares the image addresses.
 */
import { screen, waitFor } from "@testing-library/react";
import { expect, it } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import { landscapeJpeg } from "../../../tests/support/pictures";
import { renderThemed } from "../../../tests/support/renderThemed";
import { useSendQueueStore } from "../../media/queue/sendQueueStore";
import { cacheDir } from "../../platform/files";
import { testPlatform } from "../../platform/testing";
import { MediaPicture } from "./MediaPicture";

it("keeps a picked photo on screen while its preview is opened", async () => {
  const [picked, mediaThumbPath] = [`${cacheDir}/picked.jpg`, `${cacheDir}/preview.jpg`];
  for (const path of [picked, mediaThumbPath])
    testPlatform.files.put(path, landscapeJpeg({ width: 8, height: 6 }));
  const message = aMessage("m", { kind: "media", pendingMediaKind: "photo" });
  // The message has no picture path yet, so the first image comes from this queue item.
  useSendQueueStore.getState().setItem("m", { previewUri: `file://${picked}` });
  const addresses = () => [...screen.getByLabelText("photo").querySelectorAll("img")].map(({ src }) => src);

  const { rerender } = renderThemed(<MediaPicture message={message} label="photo" />);
  await waitFor(() => expect(addresses()).toHaveLength(1));
  const before = addresses();
  rerender(<MediaPicture message={{ ...message, mediaThumbPath }} label="photo" />);
  // There is no waitFor here on purpose: a blank lasting one render would be over before a retry
  // looked.
  expect(addresses()).toEqual(before);
});
