import { type ComponentRef, useEffect, useRef } from "react";
import { KeepRound } from "../../../foundation/theme";
import { type Animated, StyleSheet, View } from "../../../foundation/trackedToolkit";
import { restyle } from "../../../platform/viewMotion";
import { CALL_UI } from "../../conference/callUi";
import { type EqualizerProps, type Side, useSwingingBars } from "./bars";

const BARS_PER_SIDE = { full: 24, lite: 12, static: 0 };
/** From the avatar's edge to the ring, where the bars start. */
const RING_GAP = 10;
const MIN_LEN = 3;
const MAX_LEN = 56;
const STROKE = 5;

/** The peer's voice fans over the upper half, and the own one over the lower. */
export function RoundEqualizer({ size, peer, me, micOn, mode, children }: EqualizerProps) {
  const count = BARS_PER_SIDE[mode];
  const radius = size / 2 + RING_GAP;
  const side = 2 * (radius + MAX_LEN + STROKE);
  return (
    <KeepRound>
      <View style={[styles.area, { width: side, height: side }]}>
        <Ring radius={radius} level={peer} />
        {count > 0 && <Fan side="peer" count={count} radius={radius} level={peer} muted={false} />}
        {count > 0 && <Fan side="me" count={count} radius={radius} level={me} muted={!micOn} />}
        <View style={{ width: size, height: size, borderRadius: size / 2, overflow: "hidden" }}>
          {children}
        </View>
      </View>
    </KeepRound>
  );
}

function Ring({ radius, level }: { radius: number; level: Animated.Value }) {
  const ring = useRef<ComponentRef<typeof View>>(null);
  useEffect(() => {
    const paint = ({ value }: { value: number }) =>
      restyle(ring.current, { scale: 1 + 0.12 * value, opacity: 0.25 + 0.5 * value });
    paint({ value: 0 });
    const listener = level.addListener(paint);
    return () => level.removeListener(listener);
  }, [level]);
  return (
    <View ref={ring} style={[styles.ring, { width: 2 * radius, height: 2 * radius, borderRadius: radius }]} />
  );
}

interface FanProps {
  side: Side;
  count: number;
  radius: number;
  level: Animated.Value;
  muted: boolean;
}

function Fan({ radius, ...row }: FanProps) {
  const { side, count, muted } = row;
  // The round ends reach half a stroke beyond the bar's length on each side.
  const refOf = useSwingingBars(row, (bar, reach) =>
    restyle(bar, { width: MIN_LEN + reach * MAX_LEN + STROKE }),
  );
  const backgroundColor = side === "peer" ? CALL_UI.eqPeer : CALL_UI.eqMe;
  return (
    <View testID={`equalizer-${side}`} style={[styles.centre, muted && styles.muted]}>
      {Array.from({ length: count }, (_, index) => {
        const angle = Math.PI * ((index + 0.5) / count + (side === "peer" ? 1 : 0));
        const transform = [{ rotate: `${angle}rad` }, { translateX: radius - STROKE / 2 }];
        return <View key={index} ref={refOf(index)} style={[styles.bar, { backgroundColor, transform }]} />;
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  area: { alignItems: "center", justifyContent: "center", pointerEvents: "none" },
  ring: { position: "absolute", borderWidth: 2, borderColor: CALL_UI.eqPeer },
  centre: { position: "absolute", left: "50%", top: "50%" },
  muted: { opacity: 0.35 },
  bar: {
    position: "absolute",
    top: -STROKE / 2,
    left: 0,
    height: STROKE,
    borderRadius: STROKE / 2,
    transformOrigin: "left center",
  },
});
