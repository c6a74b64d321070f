import { type ComponentRef, useCallback, useEffect, useRef } from "react";
import { View, type ViewProps } from "../../foundation/trackedToolkit";
import { inertWhileFar } from "../../platform/inertWhileFar";
import { CellFrameContext } from "../chrome/viewport";
import { type ListRef, rowFrame } from "./listGeometry";

/** Lets what is inside a row ask where the row stands, and keeps the Tab key from rows that are far from the screen. */
export function PositionedCell({ list, rowKey, ...view }: ViewProps & { list: ListRef; rowKey: string }) {
  const cell = useRef<ComponentRef<typeof View>>(null);
  useEffect(() => inertWhileFar(cell.current, list.current?.getScrollableNode()), [list]);
  const readFrame = useCallback(
    () => list.current && rowFrame(list.current.getState(), rowKey),
    [list, rowKey],
  );
  return (
    <CellFrameContext value={readFrame}>
      <View {...view} ref={cell} />
    </CellFrameContext>
  );
}
