/*
 * Draws a vertical rail beside the grid, with a knob for the scroll position and marks for the
 * years. At rest the knob follows `scrollY`; during a drag it follows the finger, and a label
 * takes the place of the marks. Positions pass between the rail and its owner as fractions of the
 * travel, so the rail knows nothing of months. The owner is told to jump only when the drag ends.
 */
import { useState } from "react";
import { fontSize, fontWeight, makeStyles, radius, spacing } from "../../foundation/theme";
import {
  Animated,
  PanResponder,
  type PanResponderGestureState,
  StyleSheet,
  Text,
  View,
} from "../../foundation/trackedToolkit";
import { useLatest } from "../../foundation/useLatest";
import { useLayoutSize } from "../../uikit/heroes/useLayoutSize";
import { clampFraction } from "../../uikit/indicators/fraction";
import type { YearMark } from "./monthLayout";
import { MONTH_HEADER_HEIGHT } from "./sharedRows";

interface TimelineRailProps {
  scrollY: Animated.Value;
  /**
   * In the unit of `scrollY`; the offset at which the knob reaches the bottom.
   */
  maxScroll: number;
  marks: readonly YearMark[];
  /**
   * Called on each render during a drag, with the fraction under the finger.
   */
  labelAt(fraction: number): string;
  onJump(fraction: number): void;
}

const RAIL_WIDTH = 36;
/**
 * Its height also enters the travel and the finger's fraction, so the drawn knob and the
 * arithmetic must share it.
 */
const KNOB = { width: 6, height: 40 };
const MARK = { width: 44, height: 16 };
const LABEL = { width: 200, height: 36 };

/** Shows how far into the whole history the grid stands, and is dragged to a month that need not be loaded. */
export function TimelineRail({ scrollY, maxScroll, marks, labelAt, onJump }: TimelineRailProps) {
  const styles = useStyles();
  const { height, onLayout } = useLayoutSize();
  // How far the knob's top can move: 600 on a rail 640 high, and 0 on one shorter than the knob.
  const travel = Math.max(0, height - KNOB.height);
  const { dragged, panHandlers } = useRailDrag(travel, onJump);

  // The top that puts something of `ownHeight` on the knob's centre. At fraction 0.5 and a travel
  // of 600, the knob spans 300 to 340; a mark 16 high gets 312, so both centre on 320.
  const centredAt = (fraction: number, ownHeight: number) =>
    fraction * travel + (KNOB.height - ownHeight) / 2;
  // The interpolation lets the knob follow the scrolling without a render of this component.
  // `Math.max(1, …)` keeps the input range from collapsing to [0, 0], and the clamp holds the knob
  // on the rail when the list overscrolls.
  const translateY =
    dragged === undefined
      ? scrollY.interpolate({
          inputRange: [0, Math.max(1, maxScroll)],
          outputRange: [0, travel],
          extrapolate: "clamp",
        })
      : dragged * travel;

  return (
    <View {...panHandlers} aria-hidden testID="timeline-rail" onLayout={onLayout} style={styles.rail}>
      <View style={[StyleSheet.absoluteFill, styles.drawing]}>
        <View style={styles.track} />
        <Animated.View style={[styles.knob, { transform: [{ translateY }] }]} />
        {dragged === undefined ? (
          marks.map(({ year, fraction }) => (
            <Text
              key={year}
              allowFontScaling={false}
              style={[styles.mark, { top: centredAt(fraction, MARK.height) }]}
            >
              {year}
            </Text>
          ))
        ) : (
          <View style={[styles.labelSlot, { top: centredAt(dragged, LABEL.height) }]}>
            <Text numberOfLines={1} style={styles.label}>
              {labelAt(dragged)}
            </Text>
          </View>
        )}
      </View>
    </View>
  );
}

/** The fraction under the finger, which holds the knob by its centre. */
function useRailDrag(travel: number, onJump: (fraction: number) => void) {
  // Undefined means that no drag is under way. 0 is a drag at the very top, so this is tested
  // against undefined and not for truth.
  const [dragged, setDragged] = useState<number>();
  // The responder below is made once and would otherwise keep the travel and `onJump` of the first
  // render, when the rail was not yet measured.
  const latest = useLatest({ travel, onJump });

  // The initialiser runs once per mount, so one responder and its `startY` last through the
  // renders that a drag causes.
  const [{ panHandlers }] = useState(() => {
    let startY = 0;
    // With a travel of 600, y = 320 gives (320 - 20) / 600 = 0.5. Without travel it is 0, which
    // avoids dividing by zero.
    const fractionAt = (y: number) =>
      latest.current.travel > 0 ? clampFraction((y - KNOB.height / 2) / latest.current.travel) : 0;
    // Serves release and termination alike, so an interrupted drag also jumps to where it stood.
    // Clearing `dragged` hands the knob back to `scrollY`.
    function end(_: unknown, { dy }: PanResponderGestureState) {
      setDragged(undefined);
      latest.current.onJump(fractionAt(startY + dy));
    }
    return PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      // Refuses to give the gesture up, or the list could take a vertical drag over as scrolling.
      onPanResponderTerminationRequest: () => false,
      onPanResponderGrant({ nativeEvent }) {
        // `locationY` is relative to the touched element. It is the rail's own because the drawing
        // inside takes no pointer events; otherwise a touch on the knob would count from the
        // knob's top.
        startY = nativeEvent.locationY;
        setDragged(fractionAt(startY));
      },
      // `dy` is the whole distance since the grant, so it is added to the start and not to the
      // last position.
      onPanResponderMove: (_, { dy }) => setDragged(fractionAt(startY + dy)),
      onPanResponderRelease: end,
      onPanResponderTerminate: end,
    });
  });

  return { dragged, panHandlers };
}

/**
 * `touchAction` keeps a browser from panning the page during a drag. The label slot has a fixed
 * width and aligns its content to the end, so a label of any length sits against the rail.
 */
const useStyles = makeStyles(({ colors }) => ({
  rail: {
    position: "absolute",
    top: MONTH_HEADER_HEIGHT + spacing.sm,
    right: 0,
    bottom: spacing.lg,
    width: RAIL_WIDTH,
    touchAction: "none",
    userSelect: "none",
  },
  drawing: { alignItems: "center", pointerEvents: "none" },
  track: { position: "absolute", top: 0, bottom: 0, width: 2, backgroundColor: colors.divider },
  knob: { ...KNOB, borderRadius: KNOB.width / 2, backgroundColor: colors.brand },
  mark: {
    ...MARK,
    position: "absolute",
    right: RAIL_WIDTH / 2 + spacing.sm,
    borderRadius: MARK.height / 2,
    backgroundColor: colors.surface,
    color: colors.ink,
    fontSize: fontSize.xs,
    lineHeight: MARK.height,
    fontWeight: fontWeight.semibold,
    textAlign: "center",
  },
  labelSlot: {
    ...LABEL,
    position: "absolute",
    right: RAIL_WIDTH,
    alignItems: "flex-end",
    justifyContent: "center",
  },
  label: {
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    borderRadius: radius.lg,
    backgroundColor: colors.surface,
    color: colors.ink,
    fontSize: fontSize.sm,
    fontWeight: fontWeight.semibold,
  },
}));
