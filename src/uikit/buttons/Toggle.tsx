import { KeepRound, makeStyles, motion } from "../../foundation/theme";
import { Animated, Pressable, StyleSheet } from "../../foundation/trackedToolkit";
import { between } from "../motion/animate";
import { useOnOffTransition } from "../motion/useOnOffTransition";

export interface ToggleProps {
  value: boolean;
  onValueChange(value: boolean): unknown;
  accessibilityLabel: string;
}

const TRACK_WIDTH = 46;
const TRACK_HEIGHT = 28;
const THUMB_INSET = 3;

/** An on-off switch. The toolkit's own is too small for a finger in a browser, and cannot keep still. */
export function Toggle({ value, onValueChange, accessibilityLabel }: ToggleProps) {
  const styles = useStyles();
  const { progress } = useOnOffTransition(value, motion.release);
  const translateX = between(progress, 0, TRACK_WIDTH - TRACK_HEIGHT);
  // Round in every look: a square thumb cannot be told from the rest of its track.
  return (
    <KeepRound>
      <Pressable
        accessibilityRole="switch"
        accessibilityLabel={accessibilityLabel}
        accessibilityState={{ checked: value }}
        hitSlop={0}
        onPress={() => onValueChange(!value)}
        style={[styles.track, styles.outlined]}
      >
        <Animated.View style={[StyleSheet.absoluteFill, styles.litTrack, { opacity: progress }]} />
        <Animated.View style={[styles.thumb, !value && styles.outlined, { transform: [{ translateX }] }]} />
      </Pressable>
    </KeepRound>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  track: {
    width: TRACK_WIDTH,
    height: TRACK_HEIGHT,
    padding: THUMB_INSET,
    borderRadius: TRACK_HEIGHT / 2,
    backgroundColor: colors.surfaceMuted,
  },
  // Switched off, neither track nor thumb stands off a panel by its colour.
  outlined: { boxShadow: `inset 0 0 0 1px ${colors.muted}` },
  litTrack: { borderRadius: TRACK_HEIGHT / 2, backgroundColor: colors.brand },
  thumb: {
    width: TRACK_HEIGHT - 2 * THUMB_INSET,
    height: TRACK_HEIGHT - 2 * THUMB_INSET,
    borderRadius: TRACK_HEIGHT / 2,
    backgroundColor: colors.onAccent,
  },
}));
