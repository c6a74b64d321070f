/*
 * Shows the controls of the current video: play or pause, elapsed time, seek bar, length and full
 * screen. It keeps no state of its own: what it shows is read from the playback object, and
 * presses and seeks go back to that object as calls.
 */
import { formatMediaDuration } from "../../foundation/format/durations";
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import { GlyphButton } from "../../uikit/buttons/GlyphButton";
import { clampFraction } from "../../uikit/indicators/fraction";
import { SeekTrack } from "../../uikit/indicators/SeekTrack";
import { IconFullscreen, IconFullscreenExit, IconPause, IconPlay } from "../../uikit/UiKit";
import type { PagePlayback } from "./usePagePlayback";

export function VideoRow({ playback }: { playback: PagePlayback }) {
  const styles = useStyles();
  const { ink } = useTheme().colors.gallery;
  // The times are multiplied by 1000 for the formatter, while seek takes them unscaled: a fraction
  // of 0.5 with a duration of 120 seeks to 60. While the duration is 0 the track gets no seek
  // handler.
  const { paused, position, duration, fullscreen } = playback;
  // 30 of 120 gives 0.25. The check keeps a duration of 0 from turning the share into NaN.
  const played = duration > 0 ? clampFraction(position / duration) : 0;
  return (
    <View style={styles.row}>
      <GlyphButton
        Icon={paused ? IconPlay : IconPause}
        label={t(paused ? "gallery.play" : "gallery.pause")}
        color={ink}
        size={26}
        onPress={playback.togglePaused}
      />
      <Text style={styles.time}>{formatMediaDuration(position * 1000)}</Text>
      <SeekTrack
        played={played}
        onSeek={duration > 0 ? (fraction) => playback.seek(fraction * duration) : undefined}
        style={styles.touchArea}
      >
        <View style={styles.track}>
          <View style={[styles.fill, { flex: played }]} />
        </View>
      </SeekTrack>
      <Text style={styles.time}>{formatMediaDuration(duration * 1000)}</Text>
      <GlyphButton
        Icon={fullscreen ? IconFullscreenExit : IconFullscreen}
        label={t(fullscreen ? "gallery.exitFullscreen" : "gallery.fullscreen")}
        color={ink}
        size={24}
        onPress={() => playback.setFullscreen(!fullscreen)}
      />
    </View>
  );
}

/**
 * The touch area is 28 high around a line of 3, and the line ignores touches so that they reach
 * the seek track. Digits of equal width keep the row from shifting as the time runs.
 */
const useStyles = makeStyles(({ colors: { gallery } }) => ({
  row: {
    minHeight: 44,
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
  },
  time: {
    minWidth: 36,
    color: gallery.ink,
    fontSize: fontSize.xs,
    fontVariant: ["tabular-nums"],
    textAlign: "center",
  },
  touchArea: { flex: 1, height: 28, justifyContent: "center" },
  track: { height: 3, flexDirection: "row", backgroundColor: gallery.track, pointerEvents: "none" },
  fill: { backgroundColor: gallery.ink },
}));
