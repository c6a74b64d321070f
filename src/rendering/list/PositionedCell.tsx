import { type ReactNode, useEffect, useMemo, useState } from "react";
import { View, type ViewProps } from "../../foundation/trackedToolkit";
import { CellFrameContext } from "../chrome/viewport";
import { CONTENT_INSET, type ListRef } from "./listGeometry";

interface PositionedCellProps extends Omit<ViewProps, "onLayout"> {
  list: ListRef;
  rowKey: string;
  children: ReactNode;
}

/** Tells a row where it stands. Only those who ask are drawn again when it moves. */
export function PositionedCell({ list, rowKey, children, ...view }: PositionedCellProps) {
  const [top, setTop] = useState<number>();
  const [h, setHeight] = useState<number>();

  // The list places each row in a box of its own, so the row's layout knows its height but not its top.
  useEffect(() => {
    const state = list.current?.getState();
    setTop(state?.positionByKey(rowKey));
    return state?.listenToPosition(rowKey, setTop);
  }, [list, rowKey]);

  const frame = useMemo(
    () => (top === undefined || h === undefined ? null : { y: CONTENT_INSET + top, h }),
    [top, h],
  );
  return (
    <View {...view} onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}>
      <CellFrameContext value={frame}>{children}</CellFrameContext>
    </View>
  );
}
