/*
 * Plays one video note with sound in a transparent modal, on a zoomable surface with a progress
 * ring around the circle. The player drives the state: loading sets the length, progress moves the
 * position, and both feed the ring and the remaining time. Taps arrive from the zoom surface
 * rather than the circle, so the code works out by distance whether to pause or close. The end of
 * the note, a playback error and the back action can also lead to onClose, and the owner must then
 * unmount the viewer.
 */
import { useLayoutEffect, useRef, useState } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import { formatMediaDuration } from "../../foundation/format/durations";
import { t } from "../../foundation/i18n/translate";
import { fontSize, KeepRound, makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { Pressable, StyleSheet, Text, useWindowDimensions, View } from "../../foundation/trackedToolkit";
import { videoNoteViewerSize } from "../../media/videoNote/videoNoteRules";
import { keepOwnScale } from "../../platform/ownScale";
import { VideoView } from "../../platform/videoView";
import { type Point, type ZoomHandle, ZoomSurface } from "../../platform/zoom";
import { useLayoutSize } from "../../uikit/heroes/useLayoutSize";
import { AppModal } from "../../uikit/modals/AppModal";
import { PlayBadge, ProgressRing } from "../../uikit/UiKit";
import { stated } from "./mediaFacts";
import { isInsideCircle, MAX_SCALE, viewerBackAction, ZOOM_RULES } from "./viewerZoom";

const RING_THICKNESS = 4;
const PROGRESS_EVERY_MS = 250;

/** Plays a video note with sound. A tap on the circle pauses it, and one beside the circle closes it. */
export function VideoNoteViewer({ message, onClose }: { message: ChatMessage; onClose(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const window = useWindowDimensions();
  const layout = useLayoutSize();
  const surface = useRef<ZoomHandle>(null);
  // Changed by taps and by the player's own reports, so the badge follows a pause that did not
  // start here.
  const [paused, setPaused] = useState(false);
  const [position, setPosition] = useState(0);
  const [loadedLength, setLoadedLength] = useState<number>();

  // As a layout effect it takes hold before the first frame is painted, once per mount.
  useLayoutEffect(keepOwnScale, []);

  // Counted in seconds, like position: a stated 12500 ms becomes 12.5. The length from the loaded
  // file takes over when there is one. If neither is known it is 0, and the ring is left out
  // below, which avoids dividing by zero.
  const length = loadedLength ?? (stated(message.media?.durationMs) ?? 0) / 1000;
  const side = videoNoteViewerSize({ w: window.width, h: window.height });
  // The ring lies outside the picture, adding its thickness on both sides: a side of 300 gives
  // 308.
  const ringSide = side + 2 * RING_THICKNESS;

  function tap({ x, y }: Point) {
    // Moves the origin from the top left corner to the centre: in a width of 400, x = 250 becomes
    // 50. The layout's size is 0 until it has been measured, and the window's size serves until
    // then.
    const fromCentre = {
      x: x - (layout.width || window.width) / 2,
      y: y - (layout.height || window.height) / 2,
    };
    // Measured against ringSide rather than side, so that a tap on the ring counts as one on the
    // circle.
    if (isInsideCircle(fromCentre, ringSide)) setPaused(!paused);
    else onClose();
  }

  function goBack() {
    // A zoomed note may first return to its normal scale and stay open, leaving the closing to the
    // next back action. Before the surface is attached, the scale counts as 1.
    if (viewerBackAction({ scale: surface.current?.getScale() ?? 1 }) === "resetZoom")
      surface.current?.resetZoom(true);
    else onClose();
  }

  // Closes the viewer on failure, so the user isn't left with a still circle.
  function giveUp(error: Error) {
    console.warn("[videoNote] не воспроизводится:", error);
    onClose();
  }

  return (
    <AppModal visible transparent label={t("chats.attach.videoNote")} onRequestClose={goBack}>
      <View style={styles.root} onLayout={layout.onLayout} testID="video-note-viewer">
        <ZoomSurface
          ref={surface}
          maxScale={MAX_SCALE}
          rules={ZOOM_RULES}
          contentSize={{ w: ringSide, h: ringSide }}
          onTap={tap}
        >
          <KeepRound>
            <View style={[styles.ringBox, { width: ringSide, height: ringSide }]}>
              <View style={[styles.circle, { borderRadius: side / 2 }]}>
                <VideoView
                  source={`file://${message.mediaPath}`}
                  paused={paused}
                  resizeMode="cover"
                  progressEveryMs={PROGRESS_EVERY_MS}
                  style={StyleSheet.absoluteFill}
                  onLoad={({ duration }) => setLoadedLength(stated(duration))}
                  onProgress={({ currentTime }) => setPosition(currentTime)}
                  onPausedChange={setPaused}
                  onEnd={onClose}
                  onError={giveUp}
                />
                {paused && <PlayBadge />}
                <Text style={styles.remaining}>{formatMediaDuration((length - position) * 1000)}</Text>
              </View>
              {length > 0 && (
                <View aria-hidden style={StyleSheet.absoluteFill}>
                  <ProgressRing
                    progress={position / length}
                    size={ringSide}
                    thickness={RING_THICKNESS}
                    color={colors.brand}
                    trackColor="transparent"
                  />
                </View>
              )}
              {/* Pointers pass through to the surface; only a keyboard or a screen reader presses this. */}
              <Pressable
                role="button"
                aria-label={t("videoNote.closeViewer")}
                onPress={onClose}
                style={styles.close}
              />
            </View>
          </KeepRound>
        </ZoomSurface>
      </View>
    </AppModal>
  );
}

/**
 * The padding of ringBox must equal the ring's thickness: 308 less 2 * 4 leaves the circle 300,
 * for which a radius of side / 2 makes it exactly round.
 */
const useStyles = makeStyles(({ colors }) => ({
  root: { flex: 1, backgroundColor: colors.overlay },
  ringBox: { margin: "auto", padding: RING_THICKNESS, pointerEvents: "none" },
  close: { position: "absolute", top: 0, right: 0, bottom: 0, left: 0, pointerEvents: "none" },
  circle: { flex: 1, overflow: "hidden", backgroundColor: colors.surfaceMuted },
  remaining: {
    position: "absolute",
    bottom: spacing.lg,
    alignSelf: "center",
    paddingHorizontal: spacing.sm,
    paddingVertical: 2,
    borderRadius: radius.sm,
    backgroundColor: "rgba(0,0,0,0.5)",
    color: "#fff",
    fontSize: fontSize.xs,
  },
}));
