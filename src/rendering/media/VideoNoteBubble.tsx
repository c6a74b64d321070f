/*
 * Shows a round video note in the chat, with its length, time and transfer state laid over it. The
 * playback store holds two keys: the note chosen for silent autoplay and the one playing with
 * sound. A bubble compares both with its own key, showing a muted looping preview for the first
 * and opening the viewer for the second. A press hands pressMedia the callback that claims the
 * sound, and closing the viewer or losing the bubble gives it up.
 */
import { useEffect, useState } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import { formatMediaDuration } from "../../foundation/format/durations";
import { t } from "../../foundation/i18n/translate";
import { fontSize, KeepRound, makeStyles, radius, spacing } from "../../foundation/theme";
import { Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { useQueueItem } from "../../media/queue/sendQueueStore";
import { useVideoNotePlaybackStore } from "../../media/videoNote/playbackStore";
import { isVideoNotePlayable, videoNoteKey } from "../../media/videoNote/videoNoteRules";
import { VideoView } from "../../platform/videoView";
import { useDeviceCapabilities } from "../../uikit/device/devicePerformance";
import { DownloadBadge, MediaGoneBadge } from "../../uikit/UiKit";
import type { KindBubbleProps } from "../bubbles/bubbleProps";
import { BubbleMeta, useTimeInRow } from "../bubbles/parts/BubbleMeta";
import { MediaThumb } from "./MediaThumb";
import { Glyph } from "./marks";
import { stated } from "./mediaFacts";
import { useMediaFilesCheck } from "./mediaFilesCheck";
import { needsDownload, pressMedia } from "./mediaStatus";
import { SendQueueRing } from "./SendQueueRing";
import { TransferRing } from "./TransferRing";
import { VideoNoteViewer } from "./VideoNoteViewer";

/**
 * The box is larger than the circle by 8, so centring leaves (228 - 220) / 2 = 4 free on each
 * side.
 */
const BOX_SIDE = 228;
const CIRCLE_SIDE = 220;

export function VideoNoteBubble({ message, mine, statusGlyph, onLongPress }: KindBubbleProps) {
  const styles = useStyles();
  const key = videoNoteKey(message);
  // The selectors return booleans, so a change of key elsewhere rerenders just the bubbles whose
  // answer flips, not every note in the chat.
  const isChosen = useVideoNotePlaybackStore((state) => state.autoKey === key);
  const hasSound = useVideoNotePlaybackStore((state) => state.soundKey === key);
  // Actions are read without subscribing, since nothing drawn here depends on them.
  const { playWithSound, stopSound } = useVideoNotePlaybackStore.getState();
  const { videoNoteAutoplay } = useDeviceCapabilities();
  const timeInRow = useTimeInRow();
  // A fallback for messages that state no length. The player reports seconds, so 12.5 is stored as
  // 12500; until the preview loads, the pill shows the length as zero.
  const [loadedMs, setLoadedMs] = useState(0);
  useMediaFilesCheck([message]);
  // The cleanup runs on unmount and also when the key changes, and then with the old key, so the
  // sound of the former note is released rather than that of the new one.
  useEffect(() => () => releaseSound(key), [key]);

  // Guards both players below, as each builds its source from mediaPath. The preview also needs
  // hasSound to be false, so it is taken down while the viewer plays the same note.
  const isPlayable = isVideoNotePlayable(message);

  // The queue's ring is a button itself, so it lies over the note's button instead of inside it.
  return (
    <KeepRound>
      <View style={styles.box} testID="video-note">
        <Pressable
          role="button"
          aria-label={t("chats.attach.videoNote")}
          onPress={() => pressMedia(message, () => playWithSound(key))}
          onLongPress={onLongPress}
          style={styles.circle}
        >
          <MediaThumb message={message} />
          {isPlayable && isChosen && videoNoteAutoplay && !hasSound && (
            <VideoView
              source={`file://${message.mediaPath}`}
              paused={false}
              muted
              repeat
              resizeMode="cover"
              style={StyleSheet.absoluteFill}
              testID="video-note-preview"
              onLoad={({ duration }) => setLoadedMs(duration * 1000)}
            />
          )}
        </Pressable>
        <StateMarks message={message} mine={mine} />
        <View style={[styles.pill, styles.lengthPill]}>
          <Text style={styles.length}>
            {formatMediaDuration(stated(message.media?.durationMs) ?? loadedMs)}
          </Text>
        </View>
        {!timeInRow && (
          <View style={[styles.pill, styles.metaPill]}>
            <BubbleMeta sentAt={message.sentAt} statusGlyph={statusGlyph} color="#fff" onAccent alignStart />
          </View>
        )}
      </View>
      {isPlayable && hasSound && <VideoNoteViewer message={message} onClose={stopSound} />}
    </KeepRound>
  );
}

/** The viewer goes with its bubble, and must not open again by itself when the bubble scrolls back. */
function releaseSound(key: string): void {
  // The state is read when the cleanup runs, not when the effect was set up. If another note has
  // claimed the sound since, the keys differ and that note plays on.
  const { soundKey, stopSound } = useVideoNotePlaybackStore.getState();
  if (soundKey === key) stopSound();
}

/**
 * Two layers are needed because of touch: the first lets presses reach the queue's ring but passes
 * those around it to the note, while the second ignores touch altogether, so its marks don't block
 * the press below.
 */
function StateMarks({ message, mine }: { message: ChatMessage; mine: boolean }) {
  const styles = useStyles();
  const queueItem = useQueueItem(message.msgId);
  const { status, mediaState } = message;
  const hasFailed = mine && status === "failed";
  // Any queue item, even a failed one, rules out the sending ring here; with no item, an own
  // message in status "sending" gets it. A download shows the ring whoever sent the note.
  const isTransferring = (mine && !queueItem && status === "sending") || mediaState === "downloading";
  return (
    <>
      {mine && (
        <View style={[StyleSheet.absoluteFill, styles.centred, styles.passing]}>
          <SendQueueRing message={message} />
        </View>
      )}
      <View style={[StyleSheet.absoluteFill, styles.centred, styles.untouchable]}>
        {isTransferring && <TransferRing message={message} />}
        {needsDownload(message) && !hasFailed && <DownloadBadge />}
        <MediaGoneBadge state={mediaState} compact />
        {hasFailed && <Glyph of="failed" />}
      </View>
    </>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  box: {
    width: BOX_SIDE,
    height: BOX_SIDE,
    alignItems: "center",
    justifyContent: "center",
    userSelect: "none",
  },
  circle: {
    width: CIRCLE_SIDE,
    height: CIRCLE_SIDE,
    borderRadius: CIRCLE_SIDE / 2,
    overflow: "hidden",
    backgroundColor: colors.surfaceMuted,
  },
  centred: { alignItems: "center", justifyContent: "center" },
  passing: { pointerEvents: "box-none" },
  untouchable: { pointerEvents: "none" },
  pill: {
    position: "absolute",
    bottom: spacing.xs,
    paddingHorizontal: 6,
    paddingVertical: 2,
    borderRadius: radius.sm,
    backgroundColor: "rgba(0,0,0,0.5)",
    pointerEvents: "none",
  },
  lengthPill: { left: spacing.md },
  metaPill: { right: spacing.md },
  length: { color: "#fff", fontSize: fontSize.xs },
}));
