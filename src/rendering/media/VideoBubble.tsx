/*
 * Shows a video message as its poster with the length in the footer, adding a play badge once the
 * media is ready and no queue ring covers it.
 */
import { t } from "../../foundation/i18n/translate";
import { useQueueItem } from "../../media/queue/sendQueueStore";
import { PlayBadge } from "../../uikit/UiKit";
import type { KindBubbleProps } from "../bubbles/bubbleProps";
import { isMediaReady, stated } from "./mediaFacts";
import { PictureBubble } from "./PhotoBubble";

/** A video by its poster. It plays in the gallery, never here. */
export function VideoBubble(bubble: KindBubbleProps) {
  const { message, mine } = bubble;
  const phase = useQueueItem(message.msgId)?.phase;
  // Mirrors the test in SendMark, which draws no queue ring for a failed phase; keep the two in
  // step.
  const hasQueueRing = mine && phase !== undefined && phase !== "failed";
  return (
    <PictureBubble
      bubble={bubble}
      label={t("chats.preview.video")}
      durationMs={stated(message.media?.durationMs)}
    >
      {isMediaReady(message) && !hasQueueRing && <PlayBadge size="small" />}
    </PictureBubble>
  );
}
