/*
 * Draws a recording as a row of bars, lit up to the playhead, inside the track that handles
 * seeking. One clamped value feeds both the track and the colours, so the two agree.
 */
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { clampFraction } from "./fraction";
import { SeekTrack } from "./SeekTrack";

interface WaveformProps {
  /** Heights from 0 to 1. */
  bars: readonly number[];
  progress: number;
  activeColor: string;
  inactiveColor: string;
  height?: number;
  /**
   * Without it, the Pressable that also carries `onLongPress` is disabled.
   */
  onSeek?(fraction: number): unknown;
  onLongPress?(): unknown;
}

/** Silence still shows as a row of dots. */
const MIN_BAR_HEIGHT = 3;

export function Waveform({
  bars,
  progress,
  activeColor,
  inactiveColor,
  height = 26,
  onSeek,
  onLongPress,
}: WaveformProps) {
  const played = clampFraction(progress);
  return (
    <SeekTrack played={played} onSeek={onSeek} onLongPress={onLongPress} style={[styles.row, { height }]}>
      {bars.map((bar, index) => {
        // Compares the middle of the bar with the playhead. Of ten bars, the fifth has index 4 and
        // its middle at 0.45.
        const backgroundColor = (index + 0.5) / bars.length <= played ? activeColor : inactiveColor;
        return (
          <View
            key={index}
            style={[styles.bar, { height: Math.max(MIN_BAR_HEIGHT, bar * height), backgroundColor }]}
          />
        );
      })}
    </SeekTrack>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center" },
  bar: { flex: 1, minWidth: 2, marginHorizontal: 1, borderRadius: 1.5 },
});
