/*
 * Lays out the controls for a text's alignment, style, colour, font and size, all showing the
 * values of `tool`. Single choices leave through `onTool` as a patch with one field, while size
 * values go through `onSize`. Begin and end callbacks bracket the colour and size controls, so
 * that the owner can tell where a run of changes starts and stops. Nothing is remembered here: a
 * control shows a new value only after the owner passes a new `tool`.
 */
import { t } from "../../../foundation/i18n/translate";
import { StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import { IconAlignCenter, IconAlignLeft, IconAlignRight, type IconComponent } from "../../../uikit/UiKit";
import { ChipRow } from "../controls/ChipRow";
import { ColorRow } from "../controls/ColorRow";
import { EDITOR_COLORS } from "../controls/editorColors";
import { RoundButton } from "../controls/RoundButton";
import { SizeRow } from "../controls/SizeRow";
import type { TextAlign, TextStyle, TextTool } from "../document/editDoc";
import { FontChip } from "./FontChip";
import { type FontStatuses, fontStatus } from "./fontLoader";
import { TEXT_FONTS } from "./fonts";
import { TEXT_SIZE_MAX, TEXT_SIZE_MIN } from "./textObjects";

/**
 * One button walks through the alignments in a ring: left, center, right, and left again. It shows
 * the current alignment, not the one a press leads to.
 */
const ALIGNMENTS: Record<TextAlign, { Icon: IconComponent; next: TextAlign }> = {
  left: { Icon: IconAlignLeft, next: "center" },
  center: { Icon: IconAlignCenter, next: "right" },
  right: { Icon: IconAlignRight, next: "left" },
};

/**
 * Also the order of the buttons from left to right.
 */
const TEXT_STYLES: readonly TextStyle[] = ["plain", "outline", "plate"];

interface TextToolbarProps {
  tool: TextTool;
  /**
   * Handed to `fontStatus` for the chips, so their marks follow this prop rather than a separate
   * read of the store.
   */
  fonts: FontStatuses;
  onTool(patch: Partial<TextTool>): void;
  onSizeBegin(): void;
  onSize(size: number): void;
  onSizeEnd(): void;
  onColorBegin(): void;
  onColorEnd(): void;
}

/**
 * `slides` gathers the begin, change and end callbacks of the colour and size rows.
 */
export function TextToolbar({ tool, fonts, onTool, ...slides }: TextToolbarProps) {
  const { Icon, next } = ALIGNMENTS[tool.align];
  return (
    <>
      <View style={styles.buttons}>
        <RoundButton
          label={`${t("photoEdit.align")}: ${t(`photoEdit.align.${tool.align}`)}`}
          onPress={() => onTool({ align: next })}
        >
          <Icon size={24} color={EDITOR_COLORS.content} />
        </RoundButton>
        {TEXT_STYLES.map((style) => (
          <RoundButton
            key={style}
            label={t(`photoEdit.textStyle.${style}`)}
            selected={style === tool.style}
            onPress={() => onTool({ style })}
          >
            <StyleSample
              style={style}
              color={style === tool.style ? EDITOR_COLORS.accent : EDITOR_COLORS.content}
            />
          </RoundButton>
        ))}
      </View>
      <ColorRow
        color={tool.color}
        onColor={(color) => onTool({ color })}
        onColorStart={slides.onColorBegin}
        onColorEnd={slides.onColorEnd}
      />
      <ChipRow>
        {TEXT_FONTS.map((font) => (
          <FontChip
            key={font.id}
            font={font}
            label={font.name ?? t("photoEdit.font.system")}
            selected={font.id === tool.font}
            status={fontStatus(font.id, fonts)}
            onPress={() => onTool({ font: font.id })}
          />
        ))}
      </ChipRow>
      <SizeRow
        size={tool.size}
        min={TEXT_SIZE_MIN}
        max={TEXT_SIZE_MAX}
        onBegin={slides.onSizeBegin}
        onSize={slides.onSize}
        onEnd={slides.onSizeEnd}
      />
    </>
  );
}

/**
 * A letter "A" that shows a style on its button.
 */
function StyleSample({ style, color }: { style: TextStyle; color: string }) {
  // For a plate the colour goes to the background, and the letter takes the panel's colour, as if
  // cut out. Otherwise the colour goes to the letter, and an outline adds the halo; for a plain
  // text that entry is `false`, which styles ignore.
  const look =
    style === "plate"
      ? [styles.plate, { backgroundColor: color }]
      : [style === "outline" && styles.halo, { color }];
  return (
    <Text allowFontScaling={false} style={[styles.letter, look]}>
      A
    </Text>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: "row", justifyContent: "center", gap: 16 },
  letter: { width: 26, fontSize: 20, lineHeight: 26, fontWeight: "700", textAlign: "center" },
  // A dark halo alone would be lost on the dark panel, so a light rim stands behind it.
  halo: {
    filter:
      "drop-shadow(0 0 1px #000) drop-shadow(0 0 1px #000) drop-shadow(0 0 1.5px #FFF) drop-shadow(0 0 1px #FFF)",
  },
  plate: { borderRadius: 6, color: EDITOR_COLORS.panel },
});
