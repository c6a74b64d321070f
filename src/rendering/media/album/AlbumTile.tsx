/*
 * Draws one picture or video of an album as a pressable tile with marks laid over it. The phase
 * comes from the send queue, for own messages only, and decides the overlay, the cancel button and
 * whether the play icon may appear. The download ring and badges follow the message's own media
 * state instead, so both sources can change the tile independently. A press goes through
 * pressMedia, which opens a ready file or starts a missing download; long press and cancel are
 * handed to the bubble's callbacks with this tile's message, not the album's first.
 */
import type { ChatMessage } from "../../../chatdata/model/message";
import { messageMediaKind } from "../../../chatdata/previews/messagePreview";
import { formatMediaDuration } from "../../../foundation/format/durations";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, lineHeight, spacing } from "../../../foundation/theme";
import { Pressable, StyleSheet, Text } from "../../../foundation/trackedToolkit";
import type { QueuePhase } from "../../../media/queue/queuePolicy";
import { useQueueItem } from "../../../media/queue/sendQueueStore";
import { DownloadBadge, IconCheck, IconClose, IconPlay, MediaGoneBadge } from "../../../uikit/UiKit";
import type { KindBubbleProps } from "../../bubbles/bubbleProps";
import { MediaPicture } from "../MediaPicture";
import { Glyph, ON_VEIL, Veil } from "../marks";
import { isMediaReady, stated } from "../mediaFacts";
import { pressMedia, showsDownloadBadge } from "../mediaStatus";
import { QueueProgress } from "../SendQueueRing";
import { TransferRing } from "../TransferRing";

interface AlbumTileProps {
  bubble: KindBubbleProps;
  message: ChatMessage;
  size: { width: number; height: number };
}

const RING_SIZE = 32;
/**
 * The button sits spacing.xs from the top and right edges, the same distance as its slop there, so
 * the touch area ends at the tile's edge. Change the two together.
 */
const CANCEL_SIZE = 22;
/** The tile cuts off what reaches over its edge, so the touch area grows inwards to its 44 points. */
const CANCEL_SLOP = { top: spacing.xs, right: spacing.xs, bottom: 20, left: 20 };
/**
 * The phases before the upload is complete. The element type admits undefined only so that
 * includes() accepts a tile without a phase, for which it returns false.
 */
const CANCELLABLE: readonly (QueuePhase | undefined)[] = [
  "queued",
  "preparing",
  "uploading",
  "waiting",
  "paused",
];

export function AlbumTile({ bubble, message, size }: AlbumTileProps) {
  const { mine, onOpenMedia, onLongPressMessage, onCancelSend } = bubble;
  const { media, mediaState, status } = message;
  const item = useQueueItem(message.msgId);
  // The queue's phase wins; a failed status stands in when the queue has none, so the failure mark
  // still shows without a queue item. A received message gets undefined, which hides the overlay
  // and the cancel button.
  const phase = mine ? (item?.phase ?? (status === "failed" ? "failed" : undefined)) : undefined;
  const isVideo = messageMediaKind(message) === "video";
  // A length of zero, below zero or infinity becomes undefined here, and the video then shows no
  // length label.
  const durationMs = stated(media?.durationMs);

  return (
    <Pressable
      testID="album-tile"
      onPress={() => pressMedia(message, () => onOpenMedia?.(message))}
      onLongPress={onLongPressMessage && (() => onLongPressMessage(message))}
      style={[styles.tile, size]}
    >
      <MediaPicture message={message} label={t(isVideo ? "chats.preview.video" : "chats.preview.photo")} />
      {isVideo && durationMs !== undefined && (
        <Text style={styles.length}>{formatMediaDuration(durationMs)}</Text>
      )}
      {phase && <QueueOverlay message={message} phase={phase} />}
      {onCancelSend && CANCELLABLE.includes(phase) && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t("chats.actions.cancelSend")}
          hitSlop={CANCEL_SLOP}
          onPress={() => onCancelSend(message)}
          style={styles.cancel}
        >
          <IconClose color={ON_VEIL} size={14} />
        </Pressable>
      )}
      {mediaState === "downloading" && (
        <Veil>
          <TransferRing message={message} size={RING_SIZE} />
        </Veil>
      )}
      {showsDownloadBadge(message, mine) && <DownloadBadge size={40} />}
      <MediaGoneBadge state={mediaState} compact />
      {isVideo && !phase && isMediaReady(message) && (
        <Veil>
          <IconPlay color={ON_VEIL} size={22} />
        </Veil>
      )}
    </Pressable>
  );
}

/** A tile only shows its phase; pausing and resuming are the bar's. */
function QueueOverlay({ message, phase }: { message: ChatMessage; phase: QueuePhase }) {
  switch (phase) {
    // No mark yet, so a darker veil than the default 0.25 alone tells that the tile is waiting its
    // turn.
    case "queued":
      return <Veil opacity={0.35} />;
    case "preparing":
    case "uploading":
      return (
        <Veil>
          <QueueProgress message={message} phase={phase} size={RING_SIZE} />
        </Veil>
      );
    // The bytes are up in both phases, so the tile shows a check; summarizeAlbum counts the same
    // two as done.
    case "uploaded":
    case "sending":
      return (
        <Veil>
          <IconCheck color={ON_VEIL} size={20} />
        </Veil>
      );
    // Failed, paused and waiting end up here. Glyph takes only keys of GLYPHS, so a new queue
    // phase needs a case above or a glyph of its own to pass the type check.
    default:
      return (
        <Veil>
          <Glyph of={phase} />
        </Veil>
      );
  }
}

const styles = StyleSheet.create({
  tile: { overflow: "hidden" },
  length: {
    position: "absolute",
    right: spacing.xs,
    bottom: spacing.xs,
    paddingHorizontal: 6,
    borderRadius: 8,
    backgroundColor: "rgba(0,0,0,0.6)",
    color: ON_VEIL,
    fontSize: fontSize.xs,
    lineHeight: lineHeight.xs,
  },
  cancel: {
    position: "absolute",
    top: spacing.xs,
    right: spacing.xs,
    alignItems: "center",
    justifyContent: "center",
    width: CANCEL_SIZE,
    height: CANCEL_SIZE,
    borderRadius: CANCEL_SIZE / 2,
    backgroundColor: "rgba(0,0,0,0.5)",
  },
});
