/*
 * Draws one page of the gallery: a spinner until the message is read, then its photo or video
 * fitted to the window. The thumbnail lies at the bottom, and the full photo or the player covers
 * it once the file is ready. Playback state belongs to the parent, which passes it in and hears of
 * changes through the callbacks. Above the picture an overlay tells of a running, needed or
 * impossible download.
 */
import { type Ref, useEffect, useState } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import {
  ActivityIndicator,
  Image,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
} from "../../foundation/trackedToolkit";
import { VideoView, type VideoViewHandle } from "../../platform/videoView";
import type { Box } from "../../platform/zoom";
import { mediaGoneLabel } from "../../uikit/indicators/mediaGoneLabel";
import { DownloadBadge, PlayBadge } from "../../uikit/UiKit";
import { MediaThumb } from "../media/MediaThumb";
import { isMediaReady, isVideo, stated } from "../media/mediaFacts";
import { useMediaFilesCheck } from "../media/mediaFilesCheck";
import { needsDownload } from "../media/mediaStatus";
import { TransferRing } from "../media/TransferRing";
import { videoFrameSize } from "../media/viewerZoom";

/** Times are seconds. */
interface GalleryPageProps {
  /** Absent while its row is read. */
  message: ChatMessage | undefined;
  /** Only the page on screen has a player, so that one video at most is decoded. */
  active: boolean;
  /**
   * Describes the player of the active page, so the other pages must not read `broken` as their
   * own.
   */
  playback: { paused: boolean; broken: boolean };
  /**
   * Reaches the player itself, so it is empty while the page is inactive or its file is not ready.
   */
  ref?: Ref<VideoViewHandle>;
  onVideoLoad(duration: number, frame: Box | undefined): void;
  onVideoProgress(position: number): void;
  onVideoPausedChange(paused: boolean): void;
  onVideoEnd(): void;
  onVideoError(): void;
}

const PROGRESS_EVERY_MS = 250;
const DOWNLOAD_BADGE_SIZE = 56;
/**
 * Only the ratio counts: in a 400 by 800 window containedBox turns this into 400 by 400.
 */
const SQUARE: Box = { w: 1, h: 1 };

/**
 * A missing or zero side makes the whole size unknown, which keeps containedBox from dividing by
 * it.
 */
export function statedFrame(message: ChatMessage | undefined): Box | undefined {
  const [w, h] = [stated(message?.media?.width), stated(message?.media?.height)];
  return w && h ? { w, h } : undefined;
}

/** The largest box of the frame's shape that fits the window. */
export function containedBox({ w, h }: Box, window: { width: number; height: number }): Box {
  // A 1600 by 900 frame in a 400 by 800 window has a ratio of about 1.78. The width is min(400,
  // 1422) = 400 and the height is min(800, 225) = 225.
  const ratio = w / h;
  return {
    w: Math.min(window.width, window.height * ratio),
    h: Math.min(window.height, window.width / ratio),
  };
}

export function GalleryPage({ message, ...props }: GalleryPageProps) {
  const styles = useStyles();
  const { ink } = useTheme().colors.gallery;
  return (
    <View style={styles.page}>
      {message ? <Media {...props} message={message} /> : <ActivityIndicator color={ink} />}
    </View>
  );
}

function Media({ message, active, playback, ref, ...video }: GalleryPageProps & { message: ChatMessage }) {
  useMediaFilesCheck([message]);
  const uri = isMediaReady(message) ? `file://${message.mediaPath}` : undefined;
  // At most one of the two is set, and neither before the file is ready, so until then only the
  // thumbnail shows.
  const [photoUri, videoUri] = isVideo(message) ? [undefined, uri] : [uri, undefined];
  const given = statedFrame(message);
  // The file is measured only for a photo whose message states no size. A video's size comes from
  // the player instead, and goes to the parent through onVideoLoad.
  const measured = usePictureSize(given ? undefined : photoUri);
  const { w: width, h: height } = containedBox(given ?? measured ?? SQUARE, useWindowDimensions());
  // Without the check for `active`, the neighbouring pages would also show the current video's
  // failure. A broken video loses its play badge and gets a note instead.
  const isBroken = active && playback.broken;

  return (
    <>
      <View style={{ width, height }} testID={active ? "gallery-picture" : undefined}>
        <MediaThumb message={message} resizeMode="contain" />
        {photoUri ? (
          <Image source={{ uri: photoUri }} resizeMode="contain" style={StyleSheet.absoluteFill} />
        ) : null}
        {videoUri && active ? (
          <VideoView
            ref={ref}
            source={videoUri}
            paused={playback.paused}
            resizeMode="contain"
            progressEveryMs={PROGRESS_EVERY_MS}
            style={StyleSheet.absoluteFill}
            onLoad={({ duration, naturalSize }) => video.onVideoLoad(duration, videoFrameSize(naturalSize))}
            onProgress={({ currentTime }) => video.onVideoProgress(currentTime)}
            onPausedChange={video.onVideoPausedChange}
            onEnd={video.onVideoEnd}
            onError={video.onVideoError}
          />
        ) : null}
      </View>
      {videoUri && !isBroken && (!active || playback.paused) ? <PlayBadge /> : null}
      <StateOverlay message={message} isBroken={isBroken} />
    </>
  );
}

function StateOverlay({ message, isBroken }: { message: ChatMessage; isBroken: boolean }) {
  const styles = useStyles();
  const { ink, track } = useTheme().colors.gallery;
  const { mediaState } = message;
  const prompt = t(mediaState === "failed" ? "chats.media.retry" : "gallery.download");
  // A needed download comes first, so its prompt wins over the note about a broken player. When
  // there is no label for the state, no note is drawn.
  const note = needsDownload(message) ? prompt : mediaGoneLabel(isBroken ? "unavailable" : mediaState);
  return (
    <View style={[StyleSheet.absoluteFill, styles.overlay]}>
      {mediaState === "downloading" && <TransferRing message={message} color={ink} trackColor={track} />}
      {needsDownload(message) && (
        <View style={styles.badge}>
          <DownloadBadge size={DOWNLOAD_BADGE_SIZE} />
        </View>
      )}
      {note !== undefined && <Text style={styles.note}>{note}</Text>}
    </View>
  );
}

function usePictureSize(uri: string | undefined): Box | undefined {
  const [size, setSize] = useState<Box>();
  // Until the size arrives the hook answers undefined, so Media lays the photo out as a square and
  // then reshapes it.
  useEffect(() => {
    if (uri) Image.getSize(uri, (w, h) => setSize({ w, h }));
  }, [uri]);
  return size;
}

/**
 * The overlay covers the whole page but takes no touches, so taps on the badge or the note reach
 * what lies beneath.
 */
const useStyles = makeStyles(({ colors: { gallery } }) => ({
  page: { flex: 1, alignItems: "center", justifyContent: "center" },
  overlay: { alignItems: "center", justifyContent: "center", gap: spacing.sm, pointerEvents: "none" },
  badge: { width: DOWNLOAD_BADGE_SIZE, height: DOWNLOAD_BADGE_SIZE },
  note: {
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
    borderRadius: radius.lg,
    backgroundColor: gallery.bar,
    color: gallery.ink,
    fontSize: fontSize.sm,
  },
}));
