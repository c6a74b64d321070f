/*
 * Draws the reaction bubbles in flight over the call, without taking touches. The layer lists the
 * flights of the reactions store, and each bubble turns its flight into poses and hands them to
 * the platform at mount. When the animation ends, the bubble removes its flight from the store,
 * which unmounts it.
 */
import { type ComponentRef, memo, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import { playPoses } from "../../../platform/viewMotion";
import { useReduceMotion } from "../../../uikit/device/devicePerformance";
import { useCallReactionsStore } from "./reactionsStore";
import { flightKeyframes, type ReactionFlight } from "./rules";

export const FLIGHT_SIZE = { mine: 26, peer: 30 };
const FLIGHT_CURVE = [0.2, 0.6, 0.4, 1] as const;
const STILL_FLIGHT_MS = 900;

export function FloatingReactions() {
  const flights = useCallReactionsStore((state) => state.flights);
  // Bubbles wait until the layer has been measured. The climb is a share of this height, and a
  // bubble mounted at 0 would never rise, as its poses are computed only once.
  const [height, setHeight] = useState(0);
  return (
    <View
      aria-hidden
      testID="flying-reactions"
      style={[StyleSheet.absoluteFill, styles.layer]}
      onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}
    >
      {height > 0 && flights.map((flight) => <Bubble key={flight.id} flight={flight} height={height} />)}
    </View>
  );
}

/** It is rendered once, and the platform flies it from there. */
const Bubble = memo(function Bubble({ flight, height }: { flight: ReactionFlight; height: number }) {
  const view = useRef<ComponentRef<typeof View>>(null);
  const reduceMotion = useReduceMotion();

  const fly = useEffectEvent(() => {
    const { progress, translateX, translateY, scale, opacity } = flightKeyframes(
      flight,
      height,
      reduceMotion,
    );
    // The five keyframe lists have equal length, and one index picks the same moment from each.
    // Progress itself is not passed on, so the poses rely on their order alone.
    return playPoses(
      view.current,
      progress.map((_, at) => ({
        x: translateX[at],
        y: translateY[at],
        scale: scale[at],
        opacity: opacity[at],
      })),
      {
        delayMs: flight.delayMs,
        durationMs: reduceMotion ? STILL_FLIGHT_MS : flight.durationMs,
        curve: FLIGHT_CURVE,
        onEnd: () => useCallReactionsStore.getState().remove(flight.id),
      },
    );
  });
  // A layout effect starts the flight before the first paint, so the bubble is not seen at rest.
  // With no dependencies, a later change of height does not restart it.
  useLayoutEffect(() => fly(), []);

  return (
    <View ref={view} style={[styles.bubble, flight.mine ? styles.mine : styles.peer]}>
      <Text style={{ fontSize: FLIGHT_SIZE[flight.mine ? "mine" : "peer"] }}>{flight.emoji}</Text>
    </View>
  );
});

const styles = StyleSheet.create({
  layer: { pointerEvents: "none", overflow: "hidden" },
  bubble: { position: "absolute", bottom: 150 },
  mine: { right: 28 },
  peer: { right: 38 },
});
