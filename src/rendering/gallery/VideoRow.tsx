import { formatMediaDuration } from "../../foundation/format/durations";
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { type GestureResponderEvent, Pressable, Text, View } from "../../foundation/trackedToolkit";
import { GlyphButton } from "../../uikit/buttons/GlyphButton";
import { useLayoutSize } from "../../uikit/heroes/useLayoutSize";
import { clampFraction } from "../../uikit/indicators/fraction";
import { IconFullscreen, IconFullscreenExit, IconPause, IconPlay } from "../../uikit/UiKit";
import type { PagePlayback } from "./usePagePlayback";

export function VideoRow({ playback }: { playback: PagePlayback }) {
  const styles = useStyles();
  const { ink } = useTheme().colors.gallery;
  const { paused, position, duration, fullscreen } = playback;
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
      <SeekTrack position={position} duration={duration} onSeek={playback.seek} />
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

interface SeekTrackProps {
  position: number;
  duration: number;
  onSeek(position: number): void;
}

function SeekTrack({ position, duration, onSeek }: SeekTrackProps) {
  const styles = useStyles();
  const { width, onLayout } = useLayoutSize();
  const played = duration > 0 ? clampFraction(position / duration) : 0;

  function seek({ nativeEvent }: GestureResponderEvent) {
    if (duration > 0) onSeek(clampFraction(nativeEvent.locationX / (width || 1)) * duration);
  }

  return (
    <Pressable
      role="progressbar"
      aria-label={t("common.playbackPosition")}
      accessibilityValue={{ min: 0, max: 100, now: Math.round(played * 100) }}
      // A key press has no place on the track to seek to.
      tabIndex={-1}
      hitSlop={{ top: 8, bottom: 8 }}
      onLayout={onLayout}
      onPress={seek}
      style={styles.touchArea}
    >
      <View style={styles.track}>
        <View style={[styles.fill, { flex: played }]} />
      </View>
    </Pressable>
  );
}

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
