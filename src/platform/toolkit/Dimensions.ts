/*
 * Measures window and screen, with the window settings laid over the real sizes. `sizeOf` feeds
 * the getter, the listeners and the hook alike, and `subscribe` signals a change of either source.
 */
import { useSyncExternalStore } from "react";
import type { ScaledSize } from "react-native";
import { Dimensions as WebDimensions, PixelRatio as WebPixelRatio } from "react-native-web";
import type { Subscription } from "../internal/listeners";
import { useWindowSettings } from "../internal/windowSettings";

type Area = "window" | "screen";

/** An unchanged size stays the same object, as React asks of a snapshot. */
const lastSizes: Partial<Record<Area, ScaledSize>> = {};

function sizeOf(area: Area): ScaledSize {
  const real = WebDimensions.get(area);
  // Each value is overridden by itself: with a real 800 by 600 and a set width of 400, the result
  // is 400 by 600. The overrides apply to both areas.
  const { width = real.width, height = real.height, fontScale } = useWindowSettings.getState();
  const last = lastSizes[area];
  if (last?.width === width && last.height === height && last.fontScale === fontScale) {
    if (last.scale === real.scale) return last;
  }
  // A new object is made just when one of the four values differs. Without that,
  // `useSyncExternalStore` would see a change at every check and render without end.
  const size = { width, height, fontScale, scale: real.scale };
  lastSizes[area] = size;
  return size;
}

function subscribe(onChange: () => void): () => void {
  const resizes = WebDimensions.addEventListener("change", onChange);
  const unsubscribe = useWindowSettings.subscribe(onChange);
  return () => {
    resizes.remove();
    unsubscribe();
  };
}

export const Dimensions = {
  get: sizeOf,
  addEventListener(_event: "change", listener: (sizes: Record<Area, ScaledSize>) => void): Subscription {
    return { remove: subscribe(() => listener({ window: sizeOf("window"), screen: sizeOf("screen") })) };
  },
};

export function useWindowDimensions(): ScaledSize {
  return useSyncExternalStore(subscribe, () => sizeOf("window"));
}

export const PixelRatio = {
  get: WebPixelRatio.get,
  getPixelSizeForLayoutSize: WebPixelRatio.getPixelSizeForLayoutSize,
  roundToNearestPixel: WebPixelRatio.roundToNearestPixel,
  getFontScale: () => useWindowSettings.getState().fontScale,
};
