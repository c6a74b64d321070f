/*
 * Shows how far a connection has come, as coloured dots with words. The raw link first passes
 * through a hook that turns too long a wait for media into a failure. The dots, the summary and
 * the label for screen readers all read that adjusted link, so they cannot contradict each other.
 */
import { type ComponentRef, useEffect, useRef, useState } from "react";
import { useDiagSettingsStore } from "../../foundation/diagnostics/diagSettingsStore";
import { fontSize, spacing } from "../../foundation/theme";
import { StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { now, setRepeating } from "../../platform/clock";
import { playPoses } from "../../platform/viewMotion";
import { useReduceMotion } from "../../uikit/device/devicePerformance";
import { CALL_UI, TEXT_OVER_VIDEO } from "../conference/callUi";
import type { CallLinkState, LinkStageState } from "../conference/snapshot";
import {
  applyIceStall,
  awaitsIce,
  describeLink,
  LINK_STAGE_LABEL,
  LINK_STAGE_ORDER,
  summarizeLink,
} from "./linkRules";

/**
 * Two of these and one gap make the grid 2 * 78 + 10 = 166 wide, so four stages wrap into two rows
 * of two.
 */
const STAGE_WIDTH = 78;
const STAGE_GAP = 10;
const PULSE = [{ opacity: 1 }, { opacity: 0.35 }, { opacity: 1 }];
const PULSE_MS = 1200;
/**
 * A stall therefore shows up to about a second after the limit has passed.
 */
const STALL_CHECK_MS = 1000;

const stageColor = (state: LinkStageState) =>
  ({ ok: CALL_UI.ok, fail: CALL_UI.danger, pending: CALL_UI.stageIdle })[state];

/** Shows one word on the connection, or all four of its stages while diagnostics are on. */
export function CallLinkBar({ link }: { link: CallLinkState }) {
  const isDetailed = useDiagSettingsStore((state) => state.enabled);
  const shown = useDisplayedLink(link);
  const summary = summarizeLink(shown);
  // Only the stage now being worked on pulses: with the server ok and the other three pending,
  // that is the room.
  const firstPending = LINK_STAGE_ORDER.find((stage) => shown[stage] === "pending");

  return (
    <View
      accessible
      role="img"
      accessibilityLabel={isDetailed ? describeLink(shown) : summary.label}
      style={[styles.bar, isDetailed && styles.grid]}
    >
      {isDetailed ? (
        LINK_STAGE_ORDER.map((stage) => (
          <StageDot
            key={stage}
            label={LINK_STAGE_LABEL[stage]}
            state={shown[stage]}
            pulses={stage === firstPending}
            width={STAGE_WIDTH}
          />
        ))
      ) : (
        <StageDot {...summary} pulses={summary.state === "pending"} />
      )}
    </View>
  );
}

/** The wait is counted from its own start: a caller has been in the room for long when the callee comes. */
function useDisplayedLink(link: CallLinkState): CallLinkState {
  // The effect depends on this boolean, not on the link, so a new link object does not restart the
  // wait.
  const isWaiting = awaitsIce(link);
  const [wait, setWait] = useState<{ since: number; now: number }>();
  useEffect(() => {
    // Without the reset, a second wait would show the outcome of the first until its own first
    // tick, perhaps a failure at once.
    if (!isWaiting) return setWait(undefined);
    const since = now();
    return setRepeating(() => setWait({ since, now: now() }), STALL_CHECK_MS);
  }, [isWaiting]);
  // A leftover `wait` does no harm in the render where media comes up, as `applyIceStall` checks
  // the link again.
  return wait ? applyIceStall(link, wait.since, wait.now) : link;
}

interface StageDotProps {
  label: string;
  state: LinkStageState;
  pulses: boolean;
  width?: number;
}

function StageDot({ label, state, pulses, width }: StageDotProps) {
  const dot = useRef<ComponentRef<typeof View>>(null);
  // The hook has to stand first: after `!pulses ||` it would be skipped in some renders, which
  // breaks the order of hooks.
  const isStill = useReduceMotion() || !pulses;
  useEffect(() => {
    if (!isStill) return playPoses(dot.current, PULSE, { durationMs: PULSE_MS, endless: true });
  }, [isStill]);

  const color = stageColor(state);
  return (
    <View style={[styles.stage, { width }]}>
      <View ref={dot} style={[styles.dot, { backgroundColor: color }]} />
      <Text numberOfLines={1} style={[styles.label, { color }]}>
        {label}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { pointerEvents: "none" },
  grid: {
    width: 2 * STAGE_WIDTH + STAGE_GAP,
    flexDirection: "row",
    flexWrap: "wrap",
    columnGap: STAGE_GAP,
    rowGap: spacing.xs,
  },
  stage: { flexDirection: "row", alignItems: "center", gap: spacing.xs },
  dot: { width: 7, height: 7, borderRadius: 3.5 },
  label: { fontSize: fontSize.xs, ...TEXT_OVER_VIDEO },
});
