/*
 * Draws a photo message, and any other message that can be shown as one picture, inside the common
 * media frame. The box is sized first, then the picture, the caller's children and the marks for
 * sending, downloading and missing files are stacked in it, later ones on top. A press goes
 * through pressMedia, which is given the opening of the media as its callback. Sending marks
 * appear on own messages only, and prefer the queue's state to the message's status.
 */
import { type ReactNode, useState } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import { t } from "../../foundation/i18n/translate";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { useQueueItem } from "../../media/queue/sendQueueStore";
import { DownloadBadge, MediaGoneBadge } from "../../uikit/UiKit";
import type { KindBubbleProps } from "../bubbles/bubbleProps";
import { MEDIA_RADIUS, MediaFrame } from "./MediaFrame";
import { MediaPicture } from "./MediaPicture";
import { Glyph, Veil } from "./marks";
import { computePhotoBubbleSize, useMediaBoxWidth } from "./mediaBox";
import { useMediaFilesCheck } from "./mediaFilesCheck";
import { pressMedia, showsDownloadBadge } from "./mediaStatus";
import { SendQueueRing } from "./SendQueueRing";
import { TransferRing } from "./TransferRing";

export function PhotoBubble(bubble: KindBubbleProps) {
  return <PictureBubble bubble={bubble} label={t("chats.preview.photo")} />;
}

interface PictureBubbleProps {
  bubble: KindBubbleProps;
  /** What a screen reader calls the picture. */
  label: string;
  durationMs?: number;
  /** These lie on the picture, under the marks of sending and downloading. */
  children?: ReactNode;
}

/** One photo, or one video by its poster. */
export function PictureBubble({ bubble, label, durationMs, children }: PictureBubbleProps) {
  const { message, mine, onOpenMedia } = bubble;
  const { media, mediaState, sentAt } = message;
  // Until its upload the message does not say what shape it has.
  const [shown, setShown] = useState<{ width: number; height: number }>();
  // The message's own size wins over the measured one. Once media exists, onMeasured is no longer
  // passed either, so a loaded file can't resize the box. With neither known, both values are
  // undefined and computePhotoBubbleSize has to cope.
  const { width, height } = media ?? shown ?? {};
  const size = computePhotoBubbleSize(width, height, useMediaBoxWidth());
  useMediaFilesCheck([message]);

  return (
    <MediaFrame
      bubble={bubble}
      width={size.width}
      captioned={message}
      meta={{ sentAt, sizeBytes: media?.size, durationMs }}
      onPress={() => pressMedia(message, () => onOpenMedia?.(message))}
    >
      <View testID="media-box" style={[styles.box, size]}>
        <MediaPicture message={message} label={label} onMeasured={media ? undefined : setShown} />
        {children}
        {mine && <SendMark message={message} />}
        {mediaState === "downloading" && (
          <Veil>
            <TransferRing message={message} />
          </Veil>
        )}
        {showsDownloadBadge(message, mine) && <DownloadBadge />}
        <MediaGoneBadge state={mediaState} />
      </View>
    </MediaFrame>
  );
}

function SendMark({ message }: { message: ChatMessage }) {
  const phase = useQueueItem(message.msgId)?.phase;
  // A live queue item decides alone. A failed one falls through to the message's status: phase
  // "failed" with status "sending" still gives the transfer ring, and with status "failed" the
  // failure glyph.
  if (phase && phase !== "failed") {
    return (
      <Veil>
        <SendQueueRing message={message} />
      </Veil>
    );
  }
  if (message.status !== "failed" && message.status !== "sending") return null;
  return (
    <Veil>{message.status === "failed" ? <Glyph of="failed" /> : <TransferRing message={message} />}</Veil>
  );
}

const styles = StyleSheet.create({ box: { overflow: "hidden", borderRadius: MEDIA_RADIUS } });
