/*
 * Shows the controls of the brush: a row of tools, a row of colours and a slider for the size. It
 * keeps no state of its own, and each control hands onBrush a copy of the whole brush with one
 * field replaced.
 */
import { t } from "../../../foundation/i18n/translate";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import {
  IconArrowUpRight,
  type IconComponent,
  IconDroplet,
  IconEraser,
  IconHighlighter,
  IconPencil,
  IconSparkles,
} from "../../../uikit/UiKit";
import { ColorRow } from "../controls/ColorRow";
import { EDITOR_COLORS } from "../controls/editorColors";
import { RoundButton } from "../controls/RoundButton";
import { SizeRow } from "../controls/SizeRow";
import { BRUSH_SIZE_MAX, BRUSH_SIZE_MIN, BRUSH_TOOLS, type Brush, type BrushTool } from "./inkLayers";

/**
 * The Record type demands an icon for each tool, so a tool added to BrushTool without one fails
 * the type check.
 */
const TOOL_ICONS: Record<BrushTool, IconComponent> = {
  pen: IconPencil,
  arrow: IconArrowUpRight,
  marker: IconHighlighter,
  neon: IconSparkles,
  blur: IconDroplet,
  eraser: IconEraser,
};

/**
 * Blur and eraser switch the colour row off but leave brush.color alone, so going back to the pen
 * brings back the colour it had.
 */
export function DrawToolbar({ brush, onBrush }: { brush: Brush; onBrush(brush: Brush): void }) {
  return (
    <>
      <View style={styles.tools}>
        {BRUSH_TOOLS.map((tool) => {
          // The component needs a capitalised name, because JSX takes a lower-case tag for a
          // built-in element.
          const [ToolIcon, selected] = [TOOL_ICONS[tool], tool === brush.tool];
          return (
            <RoundButton
              key={tool}
              label={t(`photoEdit.tool.${tool}`)}
              selected={selected}
              onPress={() => onBrush({ ...brush, tool })}
            >
              <ToolIcon size={24} color={selected ? EDITOR_COLORS.accent : EDITOR_COLORS.content} />
            </RoundButton>
          );
        })}
      </View>
      <ColorRow
        color={brush.color}
        disabled={brush.tool === "blur" || brush.tool === "eraser"}
        onColor={(color) => onBrush({ ...brush, color })}
      />
      {/* The widest brushes draw twice their size. */}
      <SizeRow
        size={brush.size}
        min={BRUSH_SIZE_MIN}
        max={BRUSH_SIZE_MAX / 2}
        onSize={(size) => onBrush({ ...brush, size })}
      />
    </>
  );
}

const styles = StyleSheet.create({
  tools: { flexDirection: "row", justifyContent: "space-between", paddingHorizontal: 12 },
});
