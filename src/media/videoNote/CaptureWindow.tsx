/*
 * Draws the recorder's window in the middle of the space it is given and places the signs of
 * recording around it. The layout width gives the side, and mode with palette gives the shape;
 * from these follow the corners, the mood's frame and the form of the progress, a ring or a bar.
 * The children are clipped to that shape. What lies outside the window is positioned absolutely,
 * so it does not shift or shrink the picture.
 */
import { Fragment, type ReactNode } from "react";
import { CONSOLE_MAX_RADIUS, KeepRound, spacing, useTheme } from "../../foundation/theme";
import { StyleSheet, useWindowDimensions, View } from "../../foundation/trackedToolkit";
import { useLayoutSize } from "../../uikit/heroes/useLayoutSize";
import { useMoodColor } from "../../uikit/moods/kinds";
import { ProgressRing } from "../../uikit/UiKit";
import type { RecorderMode } from "./recorderSession";

interface CaptureWindowProps {
  mode: RecorderMode;
  moodKind: string | undefined;
  /** Absent unless a recording runs. */
  progress: number | undefined;
  below: ReactNode;
  children: ReactNode;
}

const SHARE_OF_WIDTH = 0.8;
const MAX_SIDE = 320;
/** How far outside the window the progress and the mood's frame lie. */
const RIM = 8;
const PROGRESS_THICKNESS = 4;
const TRACK_COLOR = "rgba(255,255,255,0.25)";

/** The window in the middle of the screen, with what goes on around it. */
export function CaptureWindow({ mode, moodKind, progress, below, children }: CaptureWindowProps) {
  const { colors, palette } = useTheme();
  const moodColor = useMoodColor(moodKind);
  const window = useWindowDimensions();
  const { width, onLayout } = useLayoutSize();

  // Until the layout has been measured, the window's width stands in. A width of 360 gives 288,
  // and from 400 on the side stays at 320.
  const side = Math.min(Math.round((width || window.width) * SHARE_OF_WIDTH), MAX_SIDE);
  // A mood is square in the console palette alone; elsewhere it is as round as a note, with half
  // the side as its radius.
  const isSquare = mode === "mood" && palette === "console";
  const borderRadius = isSquare ? CONSOLE_MAX_RADIUS : side / 2;
  const Corners = isSquare ? Fragment : KeepRound;

  return (
    <View style={[StyleSheet.absoluteFill, styles.centred]} onLayout={onLayout}>
      <View style={{ width: side, height: side }}>
        <Corners>
          <View style={[styles.window, styles.centred, { borderRadius }]}>{children}</View>
          {moodColor && (
            <View
              style={[
                styles.rim,
                styles.moodFrame,
                { borderColor: moodColor, borderRadius: isSquare ? borderRadius : borderRadius + RIM },
              ]}
            />
          )}
        </Corners>
        {progress !== undefined &&
          (isSquare ? (
            <View style={styles.bar}>
              <View style={{ flex: progress, backgroundColor: colors.danger }} />
            </View>
          ) : (
            <View style={styles.rim}>
              <ProgressRing
                progress={progress}
                size={side + 2 * RIM}
                thickness={PROGRESS_THICKNESS}
                color={colors.danger}
                trackColor={TRACK_COLOR}
              />
            </View>
          ))}
        <View style={[styles.below, styles.centred]}>{below}</View>
      </View>
    </View>
  );
}

/**
 * Begins at the lower edge of the square, so the bar and the content below add nothing to its
 * height, and it stays centred when they come and go.
 */
const under = { position: "absolute", top: "100%", left: 0, right: 0 } as const;

const styles = StyleSheet.create({
  centred: { alignItems: "center", justifyContent: "center" },
  window: { flex: 1, overflow: "hidden" },
  rim: { position: "absolute", top: -RIM, right: -RIM, bottom: -RIM, left: -RIM, pointerEvents: "none" },
  moodFrame: { borderWidth: 3 },
  bar: {
    ...under,
    marginTop: RIM,
    height: PROGRESS_THICKNESS,
    flexDirection: "row",
    backgroundColor: TRACK_COLOR,
  },
  below: { ...under, marginTop: spacing.xl },
});
