import type { ComponentRef, Ref } from "react";
import { type Animated, StyleSheet, View } from "../../../foundation/trackedToolkit";
import { restyle } from "../../../platform/viewMotion";
import { CALL_UI } from "../../conference/callUi";
import { type EqualizerProps, type Side, useSwingingBars } from "./bars";

const SEGMENTS = 7;
const SEGMENT_HEIGHT = 6;
const GAP = 3;
const STEP = SEGMENT_HEIGHT + GAP;
const AVATAR_MARGIN = 12;

/** The peer's voice rises above the avatar, and the own one hangs below it. */
export function CallSegmentEqualizer({ size, peer, me, micOn, mode, children }: EqualizerProps) {
  const count = mode === "full" ? 12 : 8;
  return (
    <View style={[styles.area, { width: size }]}>
      <SegmentRow side="peer" count={count} level={peer} muted={false} />
      <View style={[styles.avatar, { height: size }]}>{children}</View>
      <SegmentRow side="me" count={count} level={me} muted={!micOn} />
    </View>
  );
}

function SegmentRow(row: { side: Side; count: number; level: Animated.Value; muted: boolean }) {
  const refOf = useSwingingBars(row, (lit, reach) =>
    restyle(lit, { height: Math.round(reach * SEGMENTS) * STEP }),
  );
  const isPeer = row.side === "peer";
  return (
    <View
      testID={`equalizer-${row.side}`}
      style={[styles.row, isPeer && styles.rising, row.muted && styles.muted]}
    >
      {Array.from({ length: row.count }, (_, index) => (
        <SegmentColumn key={index} litRef={refOf(index)} color={isPeer ? CALL_UI.eqPeer : CALL_UI.eqMe} />
      ))}
    </View>
  );
}

/** A lit stack lies over a dim one, and is cut off at the height that the level gives it. */
function SegmentColumn({ color, litRef }: { color: string; litRef: Ref<ComponentRef<typeof View>> }) {
  const stack = (backgroundColor: string) =>
    Array.from({ length: SEGMENTS }, (_, index) => (
      <View key={index} style={[styles.segment, { backgroundColor }]} />
    ));
  return (
    <View style={styles.column}>
      {stack(CALL_UI.eqDim)}
      <View ref={litRef} style={styles.lit}>
        {stack(color)}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  area: { gap: AVATAR_MARGIN, pointerEvents: "none" },
  avatar: { alignItems: "center", justifyContent: "center", overflow: "hidden" },
  row: { flexDirection: "row", gap: GAP },
  rising: { transform: [{ scaleY: -1 }] },
  muted: { opacity: 0.5 },
  column: { flex: 1, gap: GAP },
  lit: { position: "absolute", top: 0, left: 0, right: 0, gap: GAP, overflow: "hidden" },
  segment: { height: SEGMENT_HEIGHT },
});
