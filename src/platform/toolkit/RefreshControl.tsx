import { useEffect, useEffectEvent, useRef, useState } from "react";
import type { RefreshControlProps } from "react-native";
import { ActivityIndicator } from "./ActivityIndicator";

/** The gap opens at half the finger's pace, which feels like pulling against a spring. */
const RESISTANCE = 0.5;
/** A gap this high refreshes when it is let go, and stays open while the refresh runs. */
const TRIGGER_HEIGHT = 56;
const MAX_HEIGHT = 96;

/** Reports the height of the gap while a finger drags the scroller down from its top. Returns its undo. */
function watchPull(scroller: HTMLElement, onPull: (height: number) => void, onTrigger: () => void) {
  const watching = new AbortController();
  const options = { passive: true, signal: watching.signal };
  let startY: number | undefined;
  let height = 0;

  function start({ touches }: TouchEvent) {
    startY = scroller.scrollTop <= 0 ? touches[0]?.clientY : undefined;
  }

  function move({ touches: [touch] }: TouchEvent) {
    if (startY === undefined || !touch) return;
    height = Math.min(MAX_HEIGHT, Math.max(0, (touch.clientY - startY) * RESISTANCE));
    onPull(height);
  }

  function end({ type }: TouchEvent) {
    if (type === "touchend" && height >= TRIGGER_HEIGHT) onTrigger();
    height = 0;
    onPull(0);
  }

  scroller.addEventListener("touchstart", start, options);
  scroller.addEventListener("touchmove", move, options);
  scroller.addEventListener("touchend", end, options);
  scroller.addEventListener("touchcancel", end, options);
  return () => watching.abort();
}

/** react-native-web puts this first into the scroller, and its own does nothing there. */
export function RefreshControl({ refreshing, onRefresh, tintColor }: RefreshControlProps) {
  const gap = useRef<HTMLDivElement>(null);
  const [pulled, setPulled] = useState(0);
  const trigger = useEffectEvent(() => {
    if (!refreshing) void onRefresh?.();
  });

  useEffect(() => {
    const scroller = gap.current?.parentElement;
    return scroller ? watchPull(scroller, setPulled, () => trigger()) : undefined;
  }, []);

  const height = refreshing ? TRIGGER_HEIGHT : pulled;
  return (
    <div
      ref={gap}
      style={{
        display: "grid",
        placeContent: "center",
        flexShrink: 0,
        overflow: "hidden",
        height,
        opacity: height / TRIGGER_HEIGHT,
        transition: pulled > 0 ? undefined : "height 200ms ease-out",
      }}
    >
      {height > 0 && <ActivityIndicator color={tintColor} />}
    </div>
  );
}
