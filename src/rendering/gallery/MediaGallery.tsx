// The full-screen viewer of a conversation's photos and videos.

import { useEffect } from "react";
import type { MessageRef } from "../../chatdata/model/message";
import { bestEffort } from "../../foundation/async/bestEffort";
import { lazyComponent } from "../../uikit/lazy/lazyComponent";
import { galleryKey } from "./galleryIndex";
import type { GalleryHost } from "./galleryProps";

const OpenGallery = lazyComponent(
  async () => (await import("./OpenGallery")).OpenGallery,
  (props) => props.onClose(),
);

/** Shows exactly while `start` is set. Every opening begins afresh. */
export function MediaGallery({ start, ...host }: GalleryHost & { start: MessageRef | undefined }) {
  // Fetched ahead, so that a photo opens at once and also without a network.
  useEffect(() => bestEffort(OpenGallery.preload(), "[gallery] не загружена заранее:"), []);
  return start ? (
    <OpenGallery {...host} key={`${host.conversationId}:${galleryKey(start)}`} start={start} />
  ) : null;
}
