import { type ComponentRef, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { PixelRatio, type StyleProp, View, type ViewStyle } from "react-native";
import { bitmapOf } from "./internal/canvasBitmap";

interface Size {
  width: number;
  height: number;
}

export interface CanvasViewProps {
  style?: StyleProp<ViewStyle>;
  /** Is given an empty canvas that counts in points. */
  draw(ctx: CanvasRenderingContext2D, size: Size): void;
  /** The view is drawn anew when one of these changes, or its size. */
  deps: readonly unknown[];
  testID?: string;
}

/** A view that is drawn by hand, at the device's pixels. It takes no touches. */
export function CanvasView({ style, draw, deps, testID }: CanvasViewProps) {
  const frame = useRef<ComponentRef<typeof View>>(null);
  const element = useRef<HTMLCanvasElement>(null);
  const [width, setWidth] = useState(0);
  const [height, setHeight] = useState(0);
  const ratio = PixelRatio.get();
  const [pixelsWide, pixelsHigh] = [Math.round(width * ratio), Math.round(height * ratio)];

  function resize(size: Size) {
    setWidth(size.width);
    setHeight(size.height);
  }

  // The first layout event comes a frame late, and a canvas that takes over from another would blink.
  const measure = useEffectEvent((view: unknown) => {
    if (view instanceof HTMLElement) resize({ width: view.offsetWidth, height: view.offsetHeight });
  });
  useLayoutEffect(() => {
    const canvas = element.current;
    measure(frame.current);
    // Shrinking frees the pixels at once; the collector would take its time.
    return () => void (canvas && bitmapOf(canvas, 1, 1));
  }, []);

  const redraw = useEffectEvent((size: Size, scale: number) => {
    const ctx =
      element.current &&
      pixelsWide > 0 &&
      pixelsHigh > 0 &&
      bitmapOf(element.current, pixelsWide, pixelsHigh);
    if (!ctx) return;
    ctx.clearRect(0, 0, pixelsWide, pixelsHigh);
    ctx.save();
    try {
      ctx.scale(scale, scale);
      draw(ctx, size);
    } finally {
      ctx.restore();
    }
  });
  useLayoutEffect(() => redraw({ width, height }, ratio), [width, height, ratio, ...deps]);

  return (
    <View
      ref={frame}
      testID={testID}
      style={[UNTOUCHABLE, style]}
      onLayout={({ nativeEvent }) => resize(nativeEvent.layout)}
    >
      <canvas ref={element} style={{ position: "absolute", width, height }} />
    </View>
  );
}

const UNTOUCHABLE = { pointerEvents: "none" } as const;
