import { useState } from "react";
import type { LayoutChangeEvent } from "../../foundation/trackedToolkit";

/** A view's size, 0 × 0 until it is laid out. A layout that changes nothing draws nothing anew. */
export function useLayoutSize() {
  const [width, setWidth] = useState(0);
  const [height, setHeight] = useState(0);
  function onLayout({ nativeEvent: { layout } }: LayoutChangeEvent) {
    setWidth(layout.width);
    setHeight(layout.height);
  }
  return { width, height, onLayout };
}
