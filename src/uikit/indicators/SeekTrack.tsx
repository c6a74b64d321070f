import { type ReactNode, useRef } from "react";
import { t } from "../../foundation/i18n/translate";
import {
  type GestureResponderEvent,
  Pressable,
  type StyleProp,
  type ViewStyle,
} from "../../foundation/trackedToolkit";
import { clampFraction } from "./fraction";

interface SeekTrackProps {
  /** From 0 to 1. */
  played: number;
  onSeek?(fraction: number): unknown;
  onLongPress?(): unknown;
  style: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** Tells how much of a recording has been played. A tap on it goes on from there. */
export function SeekTrack({ played, onSeek, onLongPress, style, children }: SeekTrackProps) {
  const width = useRef(0);

  function seek({ nativeEvent }: GestureResponderEvent) {
    if (width.current > 0) onSeek?.(clampFraction(nativeEvent.locationX / width.current));
  }

  return (
    <Pressable
      accessibilityRole="progressbar"
      aria-label={t("common.playbackPosition")}
      accessibilityValue={{ min: 0, max: 100, now: Math.round(played * 100) }}
      // A key press has no place on the track to seek to.
      tabIndex={-1}
      disabled={!onSeek}
      hitSlop={{ top: 8, bottom: 8 }}
      onLayout={({ nativeEvent }) => {
        width.current = nativeEvent.layout.width;
      }}
      onPress={seek}
      onLongPress={onLongPress}
      style={style}
    >
      {children}
    </Pressable>
  );
}
