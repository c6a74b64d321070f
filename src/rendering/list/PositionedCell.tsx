import { useCallback } from "react";
import { View, type ViewProps } from "../../foundation/trackedToolkit";
import { CellFrameContext } from "../chrome/viewport";
import { type ListRef, rowFrame } from "./listGeometry";

/** Lets what is inside a row ask where the row stands. */
export function PositionedCell({ list, rowKey, ...view }: ViewProps & { list: ListRef; rowKey: string }) {
  const readFrame = useCallback(
    () => list.current && rowFrame(list.current.getState(), rowKey),
    [list, rowKey],
  );
  return (
    <CellFrameContext value={readFrame}>
      <View {...view} />
    </CellFrameContext>
  );
}
