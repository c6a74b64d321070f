import { useRef } from "react";
import { t } from "../../foundation/i18n/translate";
import { type GestureResponderEvent, Pressable, StyleSheet, View } from "../../foundation/trackedToolkit";
import { clampFraction } from "./fraction";

interface WaveformProps {
  /** Heights from 0 to 1. */
  bars: readonly number[];
  progress: number;
  activeColor: string;
  inactiveColor: string;
  height?: number;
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
  const width = useRef(0);
  const played = clampFraction(progress);

  function seek({ nativeEvent }: GestureResponderEvent) {
    if (width.current > 0) onSeek?.(clampFraction(nativeEvent.locationX / width.current));
  }

  return (
    <Pressable
      accessibilityRole="progressbar"
      aria-label={t("common.playbackPosition")}
      accessibilityValue={{ min: 0, max: 100, now: Math.round(played * 100) }}
      // A key press has no place on the bars to seek to.
      tabIndex={-1}
      disabled={!onSeek}
      hitSlop={{ top: 8, bottom: 8 }}
      onLayout={({ nativeEvent }) => {
        width.current = nativeEvent.layout.width;
      }}
      onPress={seek}
      onLongPress={onLongPress}
      style={[styles.row, { height }]}
    >
      {bars.map((bar, index) => {
        const backgroundColor = (index + 0.5) / bars.length <= played ? activeColor : inactiveColor;
        return (
          <View
            key={index}
            style={[styles.bar, { height: Math.max(MIN_BAR_HEIGHT, bar * height), backgroundColor }]}
          />
        );
      })}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center" },
  bar: { flex: 1, minWidth: 2, marginHorizontal: 1, borderRadius: 1.5 },
});
