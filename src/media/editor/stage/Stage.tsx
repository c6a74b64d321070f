import { type ReactNode, useMemo } from "react";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import type { Picture, Surface } from "../../../platform/canvas";
import { useLayoutSize } from "../../../uikit/heroes/useLayoutSize";
import { drawStageLayout } from "../crop/layouts";
import type { EditDoc } from "../document/editDoc";
import type { Point } from "../document/geometry";
import { type Touch, useTouch } from "./useTouch";

/** Around the crop, on the stages that show the crop alone. */
const FRAME_MARGIN = 16;

export interface StageProps {
  image: Picture;
  blur: Surface | null;
  doc: EditDoc;
  disabled?: boolean;
}

/** The size and the layout keep their identity while ink and texts change, and with them all that is drawn. */
export function useFrameLayout({ source, crop }: EditDoc) {
  const { width, height, onLayout } = useLayoutSize();
  const size = useMemo(() => ({ width, height }), [width, height]);
  const layout = useMemo(() => drawStageLayout({ source, crop }, size, FRAME_MARGIN), [source, crop, size]);
  return { size, layout, onLayout };
}

interface StageViewProps {
  testID: string;
  onLayout: ReturnType<typeof useLayoutSize>["onLayout"];
  onTouch(at: Point): Touch | undefined;
  /** Controls that lie over the stage and take their own presses. */
  controls?: ReactNode;
  children: ReactNode;
}

/** The free space between the tabs and the toolbar. */
export function Stage({ testID, onLayout, onTouch, controls, children }: StageViewProps) {
  return (
    <View style={styles.stage}>
      <View {...useTouch(onTouch)} testID={testID} style={styles.surface} onLayout={onLayout}>
        {children}
      </View>
      {controls}
    </View>
  );
}

const styles = StyleSheet.create({
  stage: { flex: 1, marginHorizontal: 24 },
  surface: { flex: 1, overflow: "hidden" },
});
